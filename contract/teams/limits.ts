/** A whole team file, however it is written. */
export const TEAM_ARCHIVE_MAX_BYTES = 20 * 1024 * 1024
/** What it says about its Bots and groups. */
export const TEAM_JSON_MAX_BYTES = 4 * 1024 * 1024
