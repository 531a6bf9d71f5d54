import type { Approval, ApprovalFact } from '#contract/approvals/approval.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { policyCodeText } from './policy.ts'

/** The value of a fact in words; a path, address or program stays what it is. */
export function approvalFactText({ kind, value, labelKey }: ApprovalFact, t: Translator): string {
  if (labelKey === 'memoryUser') return t('facts.value.memoryUser')
  if (labelKey?.startsWith('memory')) return value
  if (value === 'readable_conversations') return t('facts.value.readableConversations')
  if (kind === 'program' && /^script:[0-9a-f]+$/.test(value)) return t('facts.value.scriptByContent')
  if (kind === 'network' && value === 'network_target_unknown') return t('facts.value.network_target_unknown')
  return kind === 'warning' ? warningText(value, t) : value
}

function warningText(code: string, t: Translator): string {
  if (code === 'sandbox_outside_auto') return t('permissions.sandboxRememberedOutside')
  const key = `facts.value.${code}`
  if (hasText(key)) return t(key)
  const isCode = /^[a-z]+(?:_[a-z]+)+$/.test(code)
  return isCode ? (policyCodeText(code, t) ?? t('facts.value.unknownWarning')) : code
}

type Request = Pick<Approval, 'category' | 'facts' | 'explanation' | 'isolation' | 'directRunRemember'>

const hasStep = ({ explanation = [] }: Pick<Approval, 'explanation'>, ...codes: string[]): boolean => explanation.some(({ code }) => codes.includes(code))
const warnsOf = ({ facts }: Pick<Approval, 'facts'>, ...codes: string[]): boolean => facts.some(({ kind, value }) => kind === 'warning' && codes.includes(value))

/** A command that would run without isolation, although others are isolated. */
export const isDirectRunApproval = (approval: Request): boolean =>
  approval.category === 'run_command' &&
  (approval.directRunRemember !== undefined ||
    (approval.isolation.reason === 'windows_unisolated' && !hasStep(approval, 'docker_access')) ||
    warnsOf(approval, 'outside_sandbox', 'sandbox_outside_auto') ||
    hasStep(approval, 'outside_sandbox_once', 'sandbox_outside_command'))

/** A command on Windows, where none is isolated. */
export const isWindowsDirectRunApproval = (approval: Request): boolean =>
  approval.category === 'run_command' &&
  !approval.isolation.available &&
  !hasStep(approval, 'docker_access') &&
  (approval.isolation.reason === 'windows_unisolated' ||
    warnsOf(approval, 'windows_unisolated') ||
    hasStep(approval, 'windows_unisolated', 'windows_command_scan', 'windows_ordinary_command', 'windows_requires_approval'))

/** An isolated command that wants to reach a service of this computer. */
export const isServiceApproval = (approval: Pick<Approval, 'explanation'>): boolean => hasStep(approval, 'system_service_once', 'local_service_once')
export const isSystemService = (approval: Pick<Approval, 'explanation'>): boolean => hasStep(approval, 'system_service_once')
