import * as z from 'zod'

/** A SHA-256 digest in lower-case hexadecimal. */
export const DigestSchema = z.string().regex(/^[0-9a-f]{64}$/)
