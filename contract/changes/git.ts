import * as z from 'zod'

/** The name of a Git object, by SHA-1 or SHA-256. */
export const GitOidSchema = z.string().regex(/^[0-9a-f]{40}(?:[0-9a-f]{24})?$/)
