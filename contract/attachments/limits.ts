const KIB = 1024
const MIB = 1024 * KIB

/** All sizes count decoded bytes. */
export const IMAGE_LIMIT = 10 * MIB
export const FILE_LIMIT = 20 * MIB
export const THUMBNAIL_BYTES = 64 * KIB

/** Of one file's text a model reads this many characters at most. */
export const MAX_MODEL_TEXT = 200_000

/** What one message of a person may carry. */
export const MAX_ATTACHMENTS = 5
