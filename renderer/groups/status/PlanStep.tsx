/*
 * Draws one status line for a group's started plan, naming the running step and its owner when
 * exactly one step runs. Two calls made one after the other feed it: the current plan, then the
 * progress of that plan's card. Events that concern this group ask for a new reading.
 */
import type { Bot } from '#contract/bots/bot.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import { useT } from '../../kit/texts.ts'
import { useReading } from '../useReading.ts'

/** How far the plan is that the group carries out, if it has one. */
export function PlanStep({ groupId, members }: { groupId: string; members: readonly Bot[] }) {
  const t = useT()
  const { data, again } = useReading(groupId, async (peer, signal) => {
    const current = await peer.call('groups.plan.current', { groupId }, { signal })
    if (current?.card.status !== 'started') return null
    // Progress is asked for by the id of the card just read, so this call has to follow the first
    // one and is skipped for a plan that isn't started.
    return { card: current.card, progress: await peer.call('groups.plan.progress', { groupId, workflowRunId: current.card.id }, { signal }) }
  })
  const follow = (event: { groupId?: string | undefined }): void => {
    if (event.groupId === groupId) again()
  }
  useRpcEvent('groups.changed', follow)
  useRpcEvent('groups.plan.changed', follow)
  useRpcEvent('chat.status', follow)
  useRpcEvent('group.task', ({ task }) => follow(task))

  if (!data || (data.progress.status !== 'running' && data.progress.status !== 'waiting')) return null
  const { card: { plan, owners }, progress: { steps, passed, total, choice } } = data
  // A second running step makes `another` truthy, and the line then falls back to passed out of
  // total, as it does when no step runs.
  const [running, another] = steps.filter(({ status }) => status === 'running')
  // Zero-based, so the first step gives 0 and is shown as 1.
  const index = plan.steps.findIndex(({ id }) => id === running?.stepId)
  const owner = owners.find(({ stepId }) => stepId === running?.stepId)?.botId
  return (
    <p role="status">
      {choice ? t('group.plan.choice.title')
        : running && !another ? t('group.bar.runningOne', { index: index + 1, total, title: plan.steps[index]?.title ?? running.stepId, owner: members.find(({ id }) => id === owner)?.name ?? t('group.member') })
        : t('group.bar.runningIdle', { passed, total })}
    </p>
  )
}
