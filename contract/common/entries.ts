import * as z from 'zod'

/** Of a method that takes none: no parameters at all, or an empty record. */
export const noParams = z.strictObject({}).optional()

/** Of a method that only confirms. */
export const ok = z.strictObject({ ok: z.literal(true) })
