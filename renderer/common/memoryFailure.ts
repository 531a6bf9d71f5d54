import { type MemoryFailureReason, MemoryFailureReasonSchema } from '#contract/memory/maintenance.ts'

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
export const memoryFailureReason = (code: string): MemoryFailureReason =>
  MemoryFailureReasonSchema.options.find((reason) => reason === code || sameAs[reason]?.includes(code)) ?? 'failed'

export const memoryFailureNeedsSettings = (reason: MemoryFailureReason): boolean =>
  ['no_model', 'local_only_no_model', 'auth_failed', 'configuration'].includes(reason)
