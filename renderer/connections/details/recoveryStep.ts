/*
 * Maps the diagnostics of a connection to a single next step by testing conditions in order, the
 * first match winning. Reconfirmation comes first, then leaving the sandbox, then the remedy for
 * the particular reason, with retry as the fallback.
 */
import type { ConnectorDiagnostics } from '#contract/connectors/diagnostics.ts'

export type RecoveryStep = 'reconfirm' | 'runAsMe' | 'importPaths' | 'extend' | 'login' | 'retry'

/** Failures that freedom from the sandbox would not mend. */
const OWN_REMEDY: ReadonlySet<string> = new Set(['command_not_found', 'login_required', 'password_prompt', 'timeout', 'proxy_scheme'])

/** The one thing that helps most after a failed start. */
export function recoveryStep({ outsideSandbox, needsReconfirm, suggestion, lastFailure }: ConnectorDiagnostics, canExtend: boolean): RecoveryStep {
  const { reason, denials = [] } = lastFailure ?? {}
  if (needsReconfirm && outsideSandbox !== 'unsupported') return 'reconfirm'
  if (outsideSandbox === 'available') {
    // The length check matters because every is true for an empty list, which would rule out
    // runAsMe when no denial was recorded.
    const onlyLacksSites = denials.length > 0 && denials.every(({ kind }) => kind === 'network')
    const isDenied = reason === 'sandbox_denied' || reason === 'sandbox_start_failed'
    const isSuggested = suggestion === 'ai_config_path' && !OWN_REMEDY.has(reason ?? '')
    if (!lastFailure?.outsideSandbox && !onlyLacksSites && (isDenied || isSuggested)) return 'runAsMe'
  }
  if (reason === 'command_not_found') return 'importPaths'
  if (reason === 'timeout' && canExtend) return 'extend'
  return reason === 'login_required' || reason === 'password_prompt' ? 'login' : 'retry'
}
