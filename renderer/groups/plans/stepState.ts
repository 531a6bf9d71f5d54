/*
 * Turns the progress of one step into a dot and a line of text. Both functions take the first case
 * that holds: a resolved verdict, the verdict, a halted plan, a pause, and last the bare status.
 * They part at the verdict: the text tells any, the dot only a failed one.
 */
import type { GroupPlanStepProgress } from '#contract/groups/planProgress.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { StatusDotProps } from '../../kit/StatusDot.tsx'

type Dot = StatusDotProps['state']

/**
 * The words differ between the two sides: a waiting step is shown as queued, and a blocked one as
 * waiting.
 */
const dots: Readonly<Record<GroupPlanStepProgress['status'], Dot>> = {
  waiting: 'queued',
  ready: 'queued',
  running: 'running',
  passed: 'done',
  failed: 'failed',
  blocked: 'waiting',
  skipped: 'stopped',
}

/** `isHalted`: the person has stopped the whole plan. */
export function stepDot({ status, verdict, verdictResolution, paused }: GroupPlanStepProgress, isHalted: boolean): Dot {
  if (verdictResolution) return verdictResolution.kind === 'repaired' ? 'done' : 'stopped'
  if (verdict?.verdict === 'fail') return 'failed'
  // A step that is over keeps its own dot: passed stays done after a halt.
  if (isHalted && !isOver(status)) return 'stopped'
  return paused ? 'waiting' : dots[status]
}

export function stepStateText(step: GroupPlanStepProgress, isHalted: boolean, titleOf: (stepId: string) => string, t: Translator): string {
  const { status, verdict, verdictResolution, paused, attempt } = step
  if (verdictResolution) return t(`group.plan.verdict.${verdictResolution.kind}`, { step: titleOf(verdictResolution.stepId) })
  if (verdict) return t(`group.plan.verdict.${verdict.verdict}`, { count: verdict.failures.length })
  if (isHalted && !isOver(status)) return t('group.plan.step.stopped')
  if (paused) return t('group.plan.step.paused')
  const now = t(`group.plan.step.${status}`)
  // Attempts count from zero, so 0 adds nothing and 1 is told as 2.
  return status === 'running' && attempt > 0 ? `${now} · ${t('group.plan.attempt', { n: attempt + 1 })}` : now
}

const isOver = (status: GroupPlanStepProgress['status']): boolean => status === 'passed' || status === 'failed' || status === 'skipped'
