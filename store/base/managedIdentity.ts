import * as z from 'zod'

/** A folder as the file system knew it, so that a later look tells whether the same one still lies at the path. */
export const ManagedIdentitySchema = z.strictObject({ path: z.string(), device: z.string(), inode: z.string() })
export type ManagedIdentity = z.infer<typeof ManagedIdentitySchema>
