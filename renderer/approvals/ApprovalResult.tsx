/*
 * Shows how a request ended: an icon with a line of text, optional extra content, a link to the
 * place where a remembered permission is managed, and the explanation. An outcome given by the
 * caller takes precedence over the wording and the icon that follow from the status.
 */
import type { ReactNode } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'

import { useNavigation } from '../base/navigation.ts'
import { ApprovalExplanation } from '../common/ApprovalExplanation.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { approvalExplanation } from '../wording/approvalExplanation.ts'
import { isServiceApproval } from '../wording/approvalFacts.ts'
import styles from './ApprovalCard.module.css'

export interface ApprovalResultProps {
  result: Pick<Approval, 'status' | 'remembered' | 'explanation' | 'superseded'>
  botId?: string | undefined
  /** What came of it, where that says more than the answer. */
  outcome?: { text: string; isGood: boolean }
  children?: ReactNode
}

/** How a request ended, in one line. */
export function ApprovalResult({ result, botId, outcome, children }: ApprovalResultProps) {
  const t = useT()
  const { status, superseded, remembered } = result
  // A pending request has no ending to show, unless the caller already knows what came of it.
  if (status === 'pending' && !outcome) return null
  // An `allowed` request that was superseded counts as not good, so it gets the cross and the
  // superseded text.
  const isGood = outcome?.isGood ?? (status === 'allowed' && !superseded)
  return (
    <div className={styles['result']}>
      <p role="status" data-allowed={isGood || undefined}>
        <Icon name={isGood ? 'check' : 'close'} size={14} />
        {outcome?.text ?? t(superseded ? 'approval.superseded' : `approval.${status}`)}
      </p>
      {children}
      {remembered && <Remembered result={result} botId={botId} />}
      <ApprovalExplanation {...approvalExplanation(result, t)} collapsedTitle={t('policy.details')} />
    </div>
  )
}

function Remembered({ result, botId }: ApprovalResultProps) {
  const t = useT()
  const { openSettings, openBotPermissions } = useNavigation()
  // Checked before the service case, so a request that is both leads to the direct runs.
  const isDirectRun = result.explanation?.some(({ code }) => code === 'outside_sandbox_once')
  const [label, open] = isDirectRun
    ? [t('approval.manageDirectRun'), () => openSettings('permissions', 'direct-runs')] as const
    : isServiceApproval(result)
      ? [t('approval.revokeServiceHint'), () => openSettings('permissions')] as const
      : [t('approval.revokeHint'), botId === undefined ? undefined : () => openBotPermissions(botId)] as const
  // Without a Bot id there are no permissions to open, so the revoke link is left out.
  return open && <button type="button" className={styles['link']} onClick={open}>{label}</button>
}
