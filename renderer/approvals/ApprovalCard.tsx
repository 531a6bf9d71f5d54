import type { Approval } from '#contract/approvals/approval.ts'
import { isVeskManagerCategory } from '#contract/permissions/category.ts'

import { useT } from '../kit/texts.ts'
import { useKeptFocus } from '../kit/useKeptFocus.ts'
import styles from './ApprovalCard.module.css'
import { ApprovalResult } from './ApprovalResult.tsx'
import { DraftCard } from './drafts/DraftCard.tsx'
import { ManagerApproval } from './ManagerApproval.tsx'
import { StandardApproval } from './StandardApproval.tsx'

export interface ApprovalCardProps {
  approval: Approval
  /** Where the card is shown, for a request that doesn't say where it belongs. */
  conversationId?: string | undefined
  /** Reads the requests again, from wherever the card got its own; rejects when that fails. */
  refresh: () => Promise<unknown>
  /** Who asks, where several Bots talk. */
  context?: { botName: string; groupName: string } | undefined
  /** The inbox names the request above the card itself. */
  inbox?: boolean
}

/** What a Bot asks leave for, and the answers to it; after that, how it ended. */
export function ApprovalCard({ approval, conversationId = '', refresh, context, inbox = false }: ApprovalCardProps) {
  const t = useT()
  const frame = useKeptFocus<HTMLElement>()
  const isPending = approval.status === 'pending'
  const asked = approval.conversationId || !conversationId ? approval : { ...approval, conversationId }
  const parts = { approval: asked, refresh, inbox }
  return (
    <section
      key={approval.id}
      {...frame}
      id={`approval-${approval.id}`}
      aria-label={t('approval.label')}
      className={styles['frame']}
      data-settled={!isPending || undefined}
      data-danger={(isPending && approval.risk === 'danger') || undefined}
      data-inbox={inbox || undefined}
    >
      {context && isPending && <p className={styles['context']}>{t('group.approvalContext', { name: context.botName, group: context.groupName })}</p>}
      {approval.draft ? <DraftCard {...parts} draft={approval.draft} />
        : !isPending ? <ApprovalResult result={approval} botId={approval.botId} />
        : isVeskManagerCategory(approval.category) ? <ManagerApproval {...parts} />
        : <StandardApproval {...parts} isGroup={context !== undefined} />}
    </section>
  )
}
