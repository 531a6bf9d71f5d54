import { type MemoryFailureReason, MemoryFailureReasonSchema } from './maintenance.ts'

/** Codes of other origin that come to the same for whoever reads them. */
const sameAs: Readonly<Partial<Record<MemoryFailureReason, readonly string[]>>> = {
  busy: ['provider_overloaded', 'rate_limited'],
  network: ['network_error', 'timeout', 'proxy_unavailable'],
  auth_failed: ['chatgpt_reconnect_required', 'proxy_auth_failed', 'proxy_credentials_unavailable'],
  configuration: [
    'openai_approval_required', 'chatgpt_plan_denied', 'chatgpt_plan_not_eligible', 'subscription_unsupported', 'claude_subscription_unsupported',
    'proxy_unsupported', 'provider_rejected', 'context_too_large', 'context_overflow', 'billing', 'quota_exhausted',
  ],
  draft_invalid: ['candidates_invalid'],
}

/** Why memories could not be kept, in as few words as there are things to do about it. */
export function memoryFailureReason(code: string, localOnly = false): MemoryFailureReason {
  const reason = MemoryFailureReasonSchema.options.find((known) => known === code || sameAs[known]?.includes(code)) ?? 'failed'
  // With only a local model allowed, one that doesn't answer is as good as none.
  return localOnly && (reason === 'no_model' || reason === 'network') ? 'local_only_no_model' : reason
}

export const memoryFailureNeedsSettings = (reason: MemoryFailureReason): boolean =>
  ['no_model', 'local_only_no_model', 'auth_failed', 'configuration'].includes(reason)
