import type { PolicyStep } from '#contract/approvals/policy.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { policyReasonKey } from '../common/failureText.ts'
import { auditReasonKey } from './audit/reason.ts'

/** The text of a reason why something was refused or asked about, where it has one. */
export function policyCodeText(code: string, t: Translator): string | undefined {
  const key = policyReasonKey(code) ?? auditReasonKey(code)
  return key && t(key)
}

/** One step of the way to a decision. */
export function policyStepText({ axis, code, level, source }: PolicyStep, t: Translator): string {
  const axisKey: TextKey = `policy.axis.${axis}`
  const reason = policyCodeText(code, t) ?? t(axisKey)
  if (!level || !source) return reason
  return `${reason} (${t('policy.level', { source: t(`policy.source.${source}`), level: t(`policy.level.${level}`) })})`
}
