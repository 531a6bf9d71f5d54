import type { TaskSummary } from '#contract/execution/task.ts'

import { useLocalActivity } from '../../activity/localActivity.ts'
import { noActivity } from '../../activity/noActivity.ts'
import { ApprovalCard } from '../../approvals/ApprovalCard.tsx'
import { useStore } from '../../base/stores/store.ts'

/** What a subtask waits for the person to allow: nothing else in the conversation shows it. */
export function TaskApprovals({ task: { botId, runId } }: { task: TaskSummary }) {
  const live = useLocalActivity(botId)
  const approvals = useStore(live ?? noActivity, (state) => state.approvals.filter((approval) => approval.runId === runId && approval.status === 'pending'))
  return approvals.map((approval) => <ApprovalCard key={approval.id} approval={approval} refresh={async () => live?.refresh()} />)
}
