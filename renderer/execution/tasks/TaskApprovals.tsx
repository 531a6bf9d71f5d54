import type { Approval } from '#contract/approvals/approval.ts'
import type { TaskSummary } from '#contract/execution/task.ts'

import { useLocalActivity } from '../../activity/localActivity.ts'
import { noActivity } from '../../activity/noActivity.ts'
import { ApprovalCard } from '../../approvals/ApprovalCard.tsx'
import { useStore } from '../../base/stores/store.ts'

/** What a subtask waits for the person to allow: nothing else in the conversation shows it. */
export const TaskApprovals = ({ task: { botId, runId } }: { task: TaskSummary }) =>
  <WaitingApprovals botId={botId} isWanted={(approval) => approval.runId === runId} />

/** What a Bot waits for the person to allow in one place. */
export function WaitingApprovals({ botId, isWanted }: { botId: string; isWanted: (approval: Approval) => boolean }) {
  const live = useLocalActivity(botId)
  const approvals = useStore(live ?? noActivity, (state) => state.approvals.filter((approval) => approval.status === 'pending' && isWanted(approval)))
  return approvals.map((approval) => <ApprovalCard key={approval.id} approval={approval} refresh={async () => live?.refresh()} />)
}
