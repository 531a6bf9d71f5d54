/*
 * Turns the pause recorded in a message into one status line under the reply, or into nothing.
 * Whether it stands out and what it says are decided separately from the same pause.
 */
import type { Message } from '#contract/chat/message.ts'
import { executionPause, type ExecutionPause } from '#contract/execution/pause.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useT } from '../../kit/texts.ts'
import styles from './cards.module.css'

/** The person may have to do something. */
const URGENT: ReadonlySet<ExecutionPause['reason']> = new Set(['blocked', 'no_progress', 'round_limit', 'check_blocked', 'needs_user'])
/**
 * Checked for both the emphasis and the text, which have to agree.
 */
const PROMISED = 'promised_without_tools'

/** Under a reply: why the Bot stopped before its work was done. */
export function PauseLine({ message }: { message: Message }) {
  const t = useT()
  const pause = executionPause(message)
  // Nothing is said for a pause with a group plan, nor for an approval that has been superseded.
  if (!pause || pause.groupPlanId || (pause.reason === 'approval' && pause.superseded)) return null
  const { reason, summary, stall, observation } = pause
  // A stall or that observation makes the line urgent whatever the reason. False becomes undefined
  // because React would write data-urgent="false", which a selector for the bare attribute still
  // matches.
  return (
    <p role="status" data-urgent={stall !== undefined || observation === PROMISED || URGENT.has(reason) || undefined} className={styles['pause']}>
      {reasonText(pause, t)}{summary && ` ${summary}`}
    </p>
  )
}

/**
 * The more specific cause comes first: a stalled step, then the observation, then the reason. An
 * approval with a duration of 90500 ms is told as 90 seconds; without a duration it gets the plain
 * text for its reason.
 */
function reasonText({ reason, stall, observation, durationMs }: ExecutionPause, t: Translator): string {
  if (stall) return t('execution.pause.stalledStep', { step: stall.index, title: stall.title })
  if (observation === PROMISED) return t('execution.pause.noToolExecution')
  if (reason === 'approval' && durationMs !== undefined) return t('execution.pause.approvalResumed', { seconds: Math.floor(durationMs / 1000) })
  return t(`execution.pause.${reason}`)
}
