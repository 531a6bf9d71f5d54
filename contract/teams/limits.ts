/** A whole team file, however it is written. */
export const TEAM_ARCHIVE_MAX_BYTES = 20 * 1024 * 1024
