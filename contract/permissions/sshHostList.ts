import * as z from 'zod'

import { SshHostAliasSchema, SshIdentityFileSchema } from './sshHosts.ts'

/** Why a host can't be used as the person's configuration has it. */
export const SshHostReasonSchema = z.enum([
  'proxy', 'match', 'include_outside_home', 'include_in_workspace', 'strict_host_key', 'option', 'user', 'identity_outside_ssh', 'other',
])

export const SshHostEntrySchema = z.strictObject({
  alias: SshHostAliasSchema,
  status: z.enum(['ready', 'needs_key', 'unsupported']),
  reason: SshHostReasonSchema.optional(),
  /** The keyword that the reason means, never its value. */
  option: z.string().regex(/^[A-Za-z][A-Za-z0-9]{0,63}$/).optional(),
  enabled: z.boolean(),
  /** The configuration itself names a key. */
  hasKey: z.boolean(),
  identity: SshIdentityFileSchema.optional(),
})
export type SshHostEntry = z.infer<typeof SshHostEntrySchema>

export const SshHostListSchema = z.strictObject({
  hosts: z.array(SshHostEntrySchema).max(64),
  identities: z.array(SshIdentityFileSchema).max(200),
  unavailable: z.enum(['unsupported_platform', 'configuration_unavailable', 'configuration_unsupported']).optional(),
  /** There is a configuration, so an empty list means that it names no hosts. */
  configured: z.boolean().optional(),
})
export type SshHostList = z.infer<typeof SshHostListSchema>
