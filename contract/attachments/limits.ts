const KIB = 1024
const MIB = 1024 * KIB

/** All sizes count decoded bytes. */
export const IMAGE_LIMIT = 10 * MIB
export const FILE_LIMIT = 20 * MIB
export const THUMBNAIL_BYTES = 64 * KIB

/** What one message of a person may carry. */
export const MAX_ATTACHMENTS = 5
