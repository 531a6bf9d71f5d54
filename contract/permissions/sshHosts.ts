import * as z from 'zod'

const MAX_HOSTS = 64

export const SshHostAliasSchema = z.string().regex(/^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/)

/** The name of a key file in the person's SSH folder; paths never reach the pages. */
export const SshIdentityFileSchema = z
  .string()
  .refine((name) => /^[^/\\\p{Cc}]{1,255}$/u.test(name) && name !== '.' && name !== '..')

export const SshHostSettingsSchema = z.strictObject({ enabled: z.boolean(), identity: SshIdentityFileSchema.optional() })

export const SshHostsSettingsSchema = z
  .record(SshHostAliasSchema, SshHostSettingsSchema)
  .refine((hosts) => Object.keys(hosts).length <= MAX_HOSTS, `At most ${MAX_HOSTS} SSH hosts`)
export type SshHostsSettings = z.infer<typeof SshHostsSettingsSchema>
