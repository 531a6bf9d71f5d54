/** What one import may bring. */
export const MAX_FILES = 20_000
export const MAX_BYTES = 500 * 1024 * 1024
export const MAX_FILE_BYTES = 50 * 1024 * 1024
export const MAX_ENTRIES = 100_000
