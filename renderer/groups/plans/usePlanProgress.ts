import type { GroupPlanCard } from '#contract/groups/planCard.ts'
import type { GroupPlanProgress } from '#contract/groups/planProgress.ts'

import { useRpcEvent } from '../../base/rpc.ts'
import { type Reading, useReading } from '../useReading.ts'

/** How far a plan has come since it started. */
export function usePlanProgress({ id, groupId, status, budgetRootRunId }: GroupPlanCard): Reading<GroupPlanProgress> {
  const reading = useReading(status === 'started' ? id : undefined, (peer, signal) =>
    peer.call('groups.plan.progress', { groupId, workflowRunId: id }, { signal }),
  )
  const follow = (event: { groupId?: string | undefined }): void => {
    if (event.groupId === groupId) reading.again()
  }
  useRpcEvent('groups.changed', follow)
  useRpcEvent('chat.status', follow)
  useRpcEvent('group.task', ({ task }) => follow(task))
  // What it costs grows while nothing else happens.
  useRpcEvent('execution.budget.changed', ({ rootRunId }) => rootRunId === budgetRootRunId && reading.again())
  return reading
}

export const isLive = ({ status }: Pick<GroupPlanProgress, 'status'>): boolean => status === 'running' || status === 'waiting'

/** The person ended the plan, and not what it came to. */
export const isStoppedByUser = ({ status, stoppedReason }: GroupPlanProgress): boolean =>
  status === 'cancelled' || (status === 'failed' && stoppedReason === 'user_stopped')
