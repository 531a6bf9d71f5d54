/*
 * Shows a memory proposal for the person to accept or reject, then the outcome in its place. The
 * answer goes to the peer, the returned proposal is recorded in the list, and then the list and
 * the workspace are refreshed. Recording gives the card its new status, which switches it to the
 * outcome text.
 */
import type { InboxItem } from '#contract/inbox/item.ts'

import { useNavigation } from '../../base/navigation.ts'
import type { BrainPeer } from '../../base/rpc.ts'
import { useWorkspaceSource } from '../../base/workspace.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { memoryAnswerError } from '../../memory/memoryErrorKey.ts'
import { MemoryProposalReview } from '../../memory/MemoryProposalReview.tsx'
import type { InboxList } from '../inboxList.ts'
import styles from './card.module.css'
import { Problem } from './Problem.tsx'

type MemoryItem = Extract<InboxItem, { kind: 'memory' }>

/** What a Bot would like to remember, and what became of that. */
export function MemoryCard({ item, list, peer }: { item: MemoryItem; peer: BrainPeer; list: Pick<InboxList, 'record' | 'refresh'> }) {
  const t = useT()
  const { openBotPanel } = useNavigation()
  const workspace = useWorkspaceSource()
  const { busy, error, run } = useAction()
  const { proposal, conversationId } = item
  // The outcome text for an accepted proposal depends on its action, while a rejection has one
  // text for all.
  if (proposal.status !== 'pending') {
    return <p role="status" className={styles['lines']}>{t(proposal.status === 'accepted' ? `workspace.memoryApplied.${proposal.action}` : 'workspace.memoryRejected')}</p>
  }
  const resolve = (accept: boolean): void =>
    void run(async (signal) => {
      const { proposal: resolved } = await peer.call('memory.resolve', { proposalId: proposal.id, accept }, { signal })
      // A reply about another proposal or Bot must not overwrite this item, so it is dropped with
      // no record and no refresh.
      if (resolved.id !== proposal.id || resolved.botId !== proposal.botId) return
      // Spread over the old item, so cursor and conversation stay and only the proposal changes.
      // Doing it before the refreshes keeps the outcome even if one of them fails.
      list.record({ ...item, proposal: resolved })
      await Promise.all([list.refresh(), workspace.refresh()])
    }, memoryAnswerError)
  return (
    <>
      <MemoryProposalReview proposal={proposal} busy={busy} resolve={resolve} />
      {!conversationId && (
        <div className={styles['actions']}>
          <Button variant="ghost" className={styles['link']} disabled={busy} onClick={() => openBotPanel(proposal.botId, 'memory')}>{t('workspace.memoryPanel')}</Button>
        </div>
      )}
      <Problem error={error} />
    </>
  )
}
