/*
 * Shows a notice at a step whose tool carries `yolo` data, worded more strongly and with a warning
 * icon when the risk is 'danger'.
 */
import type { Approval } from '#contract/approvals/approval.ts'

import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ToolActivity.module.css'
import type { ToolStep } from './toolSteps.ts'

export type ApprovalSlotProps = { botId: string } & ({ step: ToolStep; request?: never } | { request: Approval; step?: never })

/** What the Bot asked the person about a step, and what became of it. */
export function ApprovalSlot({ step }: ApprovalSlotProps) {
  const t = useT()
  const yolo = step?.tool.yolo
  // A step with an approval that isn't 'allowed' gets no notice.
  if (!yolo || (step.approval && step.approval.status !== 'allowed')) return null
  const isRisky = yolo.risk === 'danger'
  // `undefined` removes the attribute, whereas `false` would be written out as "false".
  return (
    <p role="status" className={styles['yolo']} data-risky={isRisky || undefined}>
      {isRisky && <Icon name="warning" size={14} />}
      {t(isRisky ? 'yolo.stepAllowedDanger' : 'yolo.stepAllowed')}
    </p>
  )
}
