/*
 * Decides what a step shows about its approval: a line for automatic permission, the card of a
 * whole request, the result of a stored approval, or nothing. The request card is exported too,
 * for requests that stand without a step.
 */
import type { Approval } from '#contract/approvals/approval.ts'

import { ApprovalCard } from '../../approvals/ApprovalCard.tsx'
import { ApprovalResult } from '../../approvals/ApprovalResult.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { useMessageScene } from '../scene.ts'
import styles from './ToolActivity.module.css'
import { isRequest, type ToolStep } from './toolSteps.ts'

/** What the Bot asked the person about a step, and what became of it. */
export function StepApproval({ step: { tool, approval }, botId }: { step: ToolStep; botId: string }) {
  // Comes first, so a permitted step shows the automatic line even if an approval is stored. With
  // `yolo` set and a status of `denied` or `pending`, the step falls through to the card or result
  // below.
  if (tool.yolo && (!approval || approval.status === 'allowed')) return <AutomaticApproval isRisky={tool.yolo.risk === 'danger'} />
  if (!approval) return null
  return isRequest(approval) ? <Request request={approval} /> : <ApprovalResult result={approval} botId={botId} />
}

/** A request, which is answered where it stands. */
export function Request({ request }: { request: Approval }) {
  // Without `live` the refresh does nothing, and the card still gets a promise.
  const { conversationId, live } = useMessageScene()
  return (
    <div data-tool-call-id={request.toolCallId}>
      <ApprovalCard approval={request} conversationId={conversationId} refresh={async () => live?.refresh()} />
    </div>
  )
}

function AutomaticApproval({ isRisky }: { isRisky: boolean }) {
  const t = useT()
  // `undefined` leaves the attribute out, whereas React would write false as `data-risky="false"`.
  return (
    <p role="status" className={styles['yolo']} data-risky={isRisky || undefined}>
      {isRisky && <Icon name="warning" size={14} />}
      {t(isRisky ? 'yolo.stepAllowedDanger' : 'yolo.stepAllowed')}
    </p>
  )
}
