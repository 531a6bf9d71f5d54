/*
 * Turns the policy steps of an approval into one sentence on what decided it and a list of the
 * other steps. The sentence comes from the last step that could decide; steps that would only
 * repeat it are left out of the list.
 */
import type { Approval } from '#contract/approvals/approval.ts'
import type { PolicyStep } from '#contract/approvals/policy.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { ApprovalExplanationProps } from '../common/ApprovalExplanation.tsx'
import { policyStepText } from './policy.ts'

/** These say of an event that it would be sent, which reads wrong. */
const calendarCodes: ReadonlySet<string> = new Set([
  'connector_draft_only',
  'connector_write_draft',
  'user_send_confirmation',
  'bot_send_confirmation',
  'draft_confirmation_required',
])

/**
 * The keys also tell which effects can decide: `narrow` and `info` are not among them.
 */
const summaries = { allow: 'policy.whyAllowed', ask: 'policy.whyAsk', deny: 'policy.whyDenied' } as const

/** Why something was allowed, refused or asked about: what decided it, and everything else that was looked at. */
export function approvalExplanation({ explanation = [], draft }: Pick<Approval, 'explanation' | 'draft'>, t: Translator): Pick<ApprovalExplanationProps, 'summary' | 'label' | 'steps'> {
  const reasonOf = (step: PolicyStep): string =>
    draft?.operation === 'calendar_create' && calendarCodes.has(step.code) ? t('draft.calendar.confirmation') : policyStepText(step, t)
  // The search runs from the end, so a later decision wins over an earlier one. The step
  // `current_policy_decision` is passed over even when its effect would count.
  const deciding = explanation.findLast(({ effect, code }) => effect in summaries && code !== 'current_policy_decision')
  const reason = deciding && reasonOf(deciding)
  // A step goes only when both its effect and its wording match the deciding one, so two codes
  // with the same text don't show twice. If nothing decided, all the steps stay and the summary is
  // empty.
  const others = explanation.filter((step) => step.effect !== deciding?.effect || reasonOf(step) !== reason)
  return {
    summary: deciding && deciding.effect !== 'narrow' && deciding.effect !== 'info' ? t(summaries[deciding.effect], { reason }) : '',
    label: t('policy.details'),
    steps: others.map((step) => t('policy.step', { reason: reasonOf(step), effect: t(`policy.effect.${step.effect}`) })),
  }
}
