/*
 * Puts tool steps into words for the interface, from a single status or reason up to one line for
 * a whole group. A step's status, approval, exit code and denial reason are first reduced to one
 * outcome or none. The group line then counts the steps by tool name and adds how many ended with
 * which outcome. Two cases are settled before the general rules: a request ended by adding its
 * folder, and a step stopped because the topic only plans.
 */
import type { ApprovalStatus, PolicyStep } from '#contract/approvals/policy.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import { toolNameKey } from '#contract/tools/names.ts'
import { PLAN_READ_ONLY } from '#contract/tools/refusal.ts'
import type { ToolCallRecord, ToolStatus } from '#contract/tools/toolCall.ts'

import { policyCodeText, policyStepText } from './policy.ts'

/** What is known of a step, whether it is stored or still goes on. */
export type WordedStep = Pick<ToolCallRecord, 'tool' | 'summary' | 'status' | 'exitCode' | 'denialReason'> & {
  output?: string | undefined
  approval?: { status: ApprovalStatus; explanation?: readonly PolicyStep[] | undefined } | undefined
}

export type StepOutcome = 'failed' | 'denied' | 'blocked' | 'aborted'
/**
 * The group line names the outcomes in this order, whatever the order of the steps.
 */
const OUTCOMES = ['failed', 'denied', 'blocked', 'aborted'] as const

export function toolStatusKey({ status, denialReason, approval }: Pick<WordedStep, 'status' | 'denialReason' | 'approval'>): TextKey {
  // Either source is enough, the recorded reason or the request's own status. It matters only for
  // a blocked step; an aborted one keeps its own text even if the request was denied.
  const isDeclined = denialReason === 'approval_user_denied' || approval?.status === 'denied'
  return status === 'blocked' && isDeclined ? 'tool.status.userDenied' : `tool.status.${status}`
}

/** The topic only plans, so the step was not carried out. */
export const isPlanReadOnly = ({ status, summary, output = summary }: Pick<WordedStep, 'status' | 'summary' | 'output'>): boolean =>
  status === 'blocked' && output === PLAN_READ_ONLY

/**
 * Matches the whole summary in either language, so a path that merely contains these words is no
 * skill use.
 */
const SKILL_USE = /^(?:用了技能「.+」|Used skill ".+")$/
const isSkillUse = ({ tool, summary }: Pick<WordedStep, 'tool' | 'summary'>): boolean => tool === 'read_file' && SKILL_USE.test(summary)

const TELLING: ReadonlySet<string> = new Set([
  'phone_media', 'phone_media_get', 'phone_sms_code', 'phone_calls', 'phone_notifications', 'execution_targets',
  'workplace_use_runner', 'delegate_to_agent', 'bot_manage', 'group_manage', 'vesk_health_check', 'vesk_repair',
  'settings_read', 'settings_change',
])

/** The step's own words, where they say more than the tool's name. */
export function toolSummaryLabel({ tool, summary, status }: Pick<WordedStep, 'tool' | 'summary' | 'status'>): string | undefined {
  if (tool === 'read_file') return isSkillUse({ tool, summary }) ? summary : undefined
  return TELLING.has(tool) && status === 'done' && summary ? summary : undefined
}

/** How a step ended when it didn't simply do its work. A command that found nothing has done it. */
export function stepOutcome(
  status: ToolStatus | undefined,
  approval?: ApprovalStatus,
  exitCode?: number | null,
  denialReason?: string,
): StepOutcome | undefined {
  // The order of these checks decides. A denial by the person outranks the status, so a done step
  // whose request was denied still ends as denied.
  if (approval === 'denied') return 'denied'
  if (status === 'blocked') return denialReason === 'approval_user_denied' ? 'denied' : 'blocked'
  if (status === 'aborted') return 'aborted'
  // A recorded status outranks the exit code, which is asked only when there is no status; null
  // and 0 are no failure.
  if (status === 'error' || (status === undefined && exitCode)) return 'failed'
  // From here on the status tells of no trouble, so what is left of the request decides.
  if (approval === 'auto_denied') return 'blocked'
  return approval === 'cancelled' || approval === 'expired' ? 'aborted' : undefined
}

/** Why a step was refused or found impossible. */
export function toolDenialReason({ status, denialReason, approval }: WordedStep, t: Translator): string | undefined {
  // An error whose code has no text of its own gets the general one, so a recorded reason is not
  // passed over in silence.
  if (status === 'error' && denialReason) return policyCodeText(denialReason, t) ?? t('policy.reason.execution_check_failed')
  if (status !== 'blocked' && approval?.status !== 'denied' && approval?.status !== 'auto_denied') return undefined
  // The last step that denied or asked is taken as the cause. The code current_policy_decision is
  // skipped, so an earlier step can be named in its place.
  const deciding = approval?.explanation?.findLast(
    ({ effect, code }) => (effect === 'deny' || effect === 'ask') && code !== 'current_policy_decision',
  )
  return deciding ? policyStepText(deciding, t) : denialReason && policyCodeText(denialReason, t)
}

/** The request ended because its folder was added to the topic, and the step was made anew. */
export const isFolderAdded = (explanation: readonly PolicyStep[] | undefined): boolean =>
  explanation?.some(({ code }) => code === 'workspace_folder_added') ?? false

/** Many steps in one line: what was done how often, and what did not go well. */
export function toolGroupSummary(
  steps: readonly WordedStep[],
  t: Translator,
  unmatched: readonly { status: ApprovalStatus }[] = [],
  short = false,
): string {
  // Skill uses are read_file steps too, but they are named by their summaries and must not raise
  // the number of files read.
  const [skills = [], others = []] = [true, false].map((isUse) => steps.filter((step) => isSkillUse(step) === isUse))
  // Grouped by text key and not by tool, so screenshot and computer_screenshot are counted
  // together. The groups keep the order in which they first appear.
  const counts = Map.groupBy(others, ({ tool }) => toolNameKey(tool))
  const kinds = Array.from(counts, ([key, all]) => {
    const count = all.length
    const phrase = `${key}.times`
    // What was not allowed has not been done, so it is only named.
    const done = all.filter((step) => !isRefused(outcomeOf(step))).length
    // With three reads of which one was blocked, done is 2 and the phrase speaks of two. With none
    // done, or without such a phrase, the tool is named with the count of all its steps.
    if (done > 0 && hasText(phrase)) return t(phrase, { count: done })
    if (short && count === 1) return t(key)
    return t(short ? 'tool.fold.typeShort' : 'tool.group.count', { tool: t(key), count })
  })
  // The set drops repeated summaries, so a skill used twice is named once.
  const types = [...new Set(skills.map(({ summary }) => summary)), ...kinds]
  // Skill uses count here as well, so one that failed still shows among the outcomes.
  const outcomes = [...steps.map(outcomeOf), ...unmatched.map(({ status }) => stepOutcome(undefined, status))]
  const parts = [
    steps.length > 0 && t(summaryKey(steps.length, short), { count: steps.length, types: types.join(t('tool.group.separator')) }),
    unmatched.length > 0 && t('tool.fold.approvals', { count: unmatched.length }),
    ...OUTCOMES.map((outcome) => {
      const count = outcomes.filter((other) => other === outcome).length
      return count > 0 && t(`tool.fold.${outcome}`, { count })
    }),
  ]
  // Parts that do not apply are false and drop out, so no separator is left standing alone.
  return parts.filter((part) => part !== false && part !== '').join(' · ')
}

const isRefused = (outcome: StepOutcome | undefined): boolean => outcome === 'denied' || outcome === 'blocked'

function outcomeOf(step: WordedStep): StepOutcome | undefined {
  // Must come first: such a request may be stored as denied, and stepOutcome would then report a
  // refusal.
  if (isFolderAdded(step.approval?.explanation)) return 'aborted'
  // Must precede stepOutcome, which would call the blocked step refused.
  if (isPlanReadOnly(step)) return undefined
  return stepOutcome(step.status, step.approval?.status, step.exitCode, step.denialReason)
}

function summaryKey(count: number, short: boolean): TextKey {
  if (short) return count === 1 ? 'tool.fold.summaryShortOne' : 'tool.fold.summaryShort'
  return count === 1 ? 'tool.fold.summaryOne' : 'tool.fold.summary'
}
