/*
 * Shows below one message the proposals that wait for an answer, the accepted ones that can be
 * taken back, and the result of the last undo. Everything comes from the MemoryNotices store in
 * the context, narrowed down by messageId, and the buttons call back into that store. With nothing
 * to show it renders nothing.
 */
import { useContext } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { memoryNoted } from '#contract/memory/noted.ts'

import { useStore } from '../../base/stores/store.ts'
import { Card } from '../../kit/Card.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { MemoryProposalReview } from '../MemoryProposalReview.tsx'
import { AutoMemoryNotice } from './AutoMemoryNotice.tsx'
import { noticeKey } from './dismissedNotices.ts'
import type { MemoryNotices } from './memoryNotices.ts'
import styles from './notices.module.css'
import { MemoryNoticesContext } from './useMemoryNotices.ts'

/** What came to be remembered by a message, or is proposed for it. */
export function MessageMemoryNotices({ message }: { message: Message }) {
  const notices = useContext(MemoryNoticesContext)
  // The hooks that read the store live in OfMessage, so they run only when there is a store.
  return notices && <OfMessage notices={notices} message={message} />
}

function OfMessage({ notices, message }: { notices: MemoryNotices; message: Message }) {
  const t = useT()
  const isHere = ({ messageId }: { messageId: string | null }): boolean => messageId === message.id
  const pending = useStore(notices, (state) => state.pending.filter(isHere))
  const undoable = useStore(notices, (state) => state.undoable.filter(isHere))
  const { dismissed, busy, feedback } = useStore(notices, ({ dismissed, busy, feedback }) => ({ dismissed, busy, feedback }))
  // Returns before memoryNoted has to look through a message that no proposal or feedback belongs
  // to.
  if (pending.length + undoable.length === 0 && feedback?.proposal.messageId !== message.id) return null
  const noted = new Set(memoryNoted(message)?.map(({ id }) => id))
  // A receipt is a proposal whose memory the message itself names. It ignores the dismissed keys
  // and, through stays, never starts its timer, so it remains for as long as it is undoable.
  const shown = undoable
    .map((proposal) => ({ proposal, isReceipt: proposal.resolvedMemoryId !== null && noted.has(proposal.resolvedMemoryId) }))
    .filter(({ proposal, isReceipt }) => isReceipt || !dismissed.has(noticeKey(proposal)))
  const result = feedback?.proposal.messageId === message.id ? feedback.text : undefined
  // Needed besides the check above: a single undoable proposal that is dismissed and no receipt
  // passes that one, and would leave an empty labelled section here.
  if (pending.length + shown.length === 0 && !result) return null
  return (
    <section aria-label={t('workspace.memory')} className={styles['notices']}>
      {shown.map(({ proposal, isReceipt }) => <AutoMemoryNotice key={proposal.id} proposal={proposal} notices={notices} busy={busy} stays={isReceipt} />)}
      {pending.map((proposal) => (
        <Card key={proposal.id} className={styles['proposal'] ?? ''}>
          <MemoryProposalReview proposal={proposal} busy={busy} resolve={(accept) => void notices.resolve(proposal, accept)} mark={<Icon name="star" size={16} />} />
        </Card>
      ))}
      {result && <p role={result === 'workspace.undoDone' ? 'status' : 'alert'} className={styles['result']}>{t(result)}</p>}
    </section>
  )
}
