import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { download } from '../common/url.ts'

/** What the sandbox kept a server from. */
const denial = z.strictObject({
  kind: z.enum(['credential_read', 'protected_read', 'system_service', 'network', 'write', 'other']),
  /** "keychain" for the system's keychain. */
  rule: z.string().check(maxLength(128)),
  target: z.string().check(maxLength(4096)),
})

/** How the last start failed. */
export const ConnectorStartFailureSchema = z.strictObject({
  /** Each has the text "connectors.startFailure.reason.REASON". */
  reason: z.enum([
    'command_not_found',
    'sandbox_denied',
    'sandbox_start_failed',
    'login_required',
    'password_prompt',
    'timeout',
    'proxy_scheme',
    'no_protocol',
    'exited',
  ]),
  /** The missing program that other programs are started with, such as "uvx". */
  launcher: z.string().check(maxLength(200)).optional(),
  launcherIssue: z.enum(['not_executable']).optional(),
  outsideSandbox: z.boolean(),
  timedOut: z.boolean(),
  exitCode: z.int().nullable(),
  signal: z.string().check(maxLength(40)).nullable(),
  denials: z.array(denial).max(50),
  stderrTail: z.string().check(maxLength(8000)),
})
export type ConnectorStartFailure = z.infer<typeof ConnectorStartFailureSchema>

/** What helps a person to repair a connection that doesn't start. */
export const ConnectorDiagnosticsSchema = z.strictObject({
  /** Whether its command can be offered to run outside the sandbox. */
  outsideSandbox: z.enum(['available', 'chosen', 'unsupported']),
  /** The person once agreed to that, but to another command. */
  needsReconfirm: z.boolean(),
  /** Why running outside the sandbox may help, with the text "connectors.outsideSandbox.suggest.SUGGESTION". */
  suggestion: z.enum(['ai_config_path', 'keychain', 'denied']).optional(),
  /** From our own table and never from a package, since people paste it into a terminal. */
  loginCommand: z.string().check(maxLength(300)).optional(),
  loginGuide: download.optional(),
  lastFailure: ConnectorStartFailureSchema.optional(),
})
export type ConnectorDiagnostics = z.infer<typeof ConnectorDiagnosticsSchema>
