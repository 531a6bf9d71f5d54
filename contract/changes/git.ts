import * as z from 'zod'

/** The name of a Git object, by SHA-1 or SHA-256. */
export const GitOidSchema = z.string().regex(/^[0-9a-f]{40}(?:[0-9a-f]{24})?$/)

/** A branch or tag that a person may make or go to. Names below "veskbot/" are the program's own. */
export const GitRefNameSchema = z
  .string()
  .regex(/^(?!HEAD$|veskbot\/)\w[\w./-]{0,199}$/)
  .refine((name) => !name.includes('..') && name.split('/').every((part) => /^[^.]/.test(part) && !/(?:\.|\.lock)$/.test(part)))
