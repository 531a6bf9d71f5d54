/*
 * Boils a task down to a dot and a line of text. The checks run from top to bottom and the first
 * that holds wins, so their order is the rule: handoff, ended task, what waits for the person, a
 * paused group, and last the activity with whom or what it waits for.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { StatusDotProps } from '../../kit/StatusDot.tsx'

export interface TaskState {
  dot: StatusDotProps['state']
  text: string
}

const activities = {
  open: { dot: 'queued', text: 'group.taskState.open' },
  running: { dot: 'running', text: 'group.taskState.running' },
  waiting: { dot: 'waiting', text: 'group.taskState.waiting' },
  paused: { dot: 'stopped', text: 'group.taskState.held' },
  error: { dot: 'failed', text: 'group.taskState.error' },
} as const

/** How a task stands, in a few words: first what the person can do something about. */
export function taskState({ status, activity, handoff }: GroupTask, { paused }: Pick<Group, 'paused'>, members: readonly Bot[], t: Translator): TaskState {
  if (handoff?.state === 'unmet') return { dot: 'failed', text: t('group.handoff.state.unmet') }
  if (handoff?.state === 'returned') return { dot: 'stopped', text: t('group.handoff.state.returned') }
  // A member may still run after its task is done; it then shows as finishing.
  if (status === 'done') return activity?.state === 'running' ? { dot: 'running', text: t('group.taskFinishing') } : { dot: 'done', text: t('group.taskState.done') }
  if (status === 'cancelled') return { dot: 'stopped', text: t('group.taskState.cancelled') }
  if (activity?.stop) return { dot: 'waiting', text: t('group.taskState.contextFull') }
  if (activity?.waitingForUser) return { dot: 'waiting', text: t('group.taskWaitingUser') }
  // Below the checks for a stop and a question, so that these still show in a paused group.
  if (paused) return { dot: 'stopped', text: t('group.taskState.held') }
  // No activity counts as `open`, with a queued dot.
  const { state = 'open', waitingForTasks, waitingForChildren, waitingForBotId } = activity ?? {}
  const { dot, text } = activities[state]
  const other = members.find(({ id }) => id === waitingForBotId)
  // From here on only the text is more exact; the dot still follows `state`.
  if (waitingForTasks) return { dot, text: t('group.taskWaitingAssignments') }
  if (waitingForChildren) return { dot, text: t('group.taskWaitingChildren') }
  // An id that is not among `members` falls back to the general text.
  return { dot, text: other ? t('group.taskWaitingFor', { name: other.name }) : t(text) }
}
