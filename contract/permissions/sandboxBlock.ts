import * as z from 'zod'

/** What a command reached for when the sandbox stopped it. */
export const SandboxBlockKindSchema = z.enum([
  'local_service',
  'system_service',
  'network',
  'credential_read',
  'protected_read',
  'protected_write',
  'outside_read',
  'outside_write',
  'process',
])
export type SandboxBlockKind = z.infer<typeof SandboxBlockKindSchema>
