/*
 * Shows one proposed change together with what it touches, and hands the decision to `resolve`.
 * The action decides which texts are quoted, while `useProposalTarget` supplies the stored memory
 * that the proposal is about. As long as a needed one is missing, accepting is blocked, but
 * rejecting stays possible.
 */
import type { ReactNode } from 'react'

import type { MemoryProposal } from '#contract/memory/proposal.ts'

import { useOpenOrigin } from '../common/useOpenOrigin.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './MemoryProposalReview.module.css'
import { useProposalTarget } from './useProposalTarget.ts'

export interface MemoryProposalReviewProps {
  proposal: MemoryProposal
  /**
   * Blocks both decisions and the retry, but not the way to the source conversation.
   */
  busy: boolean
  /** True accepts. */
  resolve: (accept: boolean) => void
  /** Also leads to the conversation that it came from. */
  showSource?: boolean
  /** Before the title. */
  mark?: ReactNode
}

/** What a Bot would like to remember or forget, for the person to decide. */
export function MemoryProposalReview({ proposal, busy, resolve, showSource = false, mark }: MemoryProposalReviewProps) {
  const t = useT()
  // A merge is quoted when both the id and the text of the other memory are there; otherwise a
  // move shows just its own text and the Bot it goes to.
  const { action, text, category, scope = 'bot', projectPath, projectDiff, moveTargetBotName, moveTargetMemoryId, moveTargetText } = proposal
  // Needed but without a target means one of two things: still loading, or unavailable, which
  // offers a retry. Accepting is disabled in both, so nobody agrees to a change of something they
  // can't read.
  const { isNeeded, target, loading, retry } = useProposalTarget(proposal)
  // For an update the stored text stands above its replacement; a removal has no replacement. The
  // diff can take the focus, so it can be scrolled by keyboard.
  return (
    <div className={styles['review']}>
      <div className={styles['head']}>
        {mark}
        <strong>{t(`workspace.propose.${action}`)} · {t(`workspace.category.${category ?? 'other'}`)}</strong>
        <small>{t(`memorySettings.scope.${scope}`)}</small>
      </div>
      {showSource && <Source proposal={proposal} />}
      {projectPath && projectDiff && (
        <>
          <p>{projectPath}</p>
          <pre tabIndex={0}>{projectDiff}</pre>
        </>
      )}
      {action === 'move' && <Quoted label={t('workspace.memoryMoveTo', { bot: moveTargetBotName ?? 'Bot' })} text={text} />}
      {action === 'move' && moveTargetMemoryId && moveTargetText && <Quoted label={t('workspace.memoryMoveMerged')} text={moveTargetText} />}
      {target && (
        <Quoted
          label={t(action === 'remove' ? 'workspace.memoryRemoveTarget' : 'workspace.memoryTarget')}
          text={`${target.text} · ${t(`workspace.category.${target.category ?? 'other'}`)}`}
        />
      )}
      {isNeeded && !target && (loading ? <p role="status">{t('common.loading')}</p> : (
        <p role="alert" className={styles['missing']}>
          {t('workspace.memoryTargetUnavailable')}
          <Button variant="ghost" disabled={busy} onClick={retry}>{t('common.retry')}</Button>
        </p>
      ))}
      {(action === 'add' || action === 'update') && <Quoted label={t('workspace.memoryReplacement')} text={text} />}
      <div className={styles['actions']}>
        <Button disabled={busy || (isNeeded && !target)} onClick={() => resolve(true)}>{t(`workspace.confirmMemory.${action}`)}</Button>
        <Button variant="secondary" disabled={busy} onClick={() => resolve(false)}>{t(action === 'move' ? 'workspace.memoryMoveKeep' : 'workspace.reject')}</Button>
      </div>
    </div>
  )
}

function Source({ proposal: { sourceConversationId = null, sourceGroupId = null, sourceTitle, messageId, botId } }: Pick<MemoryProposalReviewProps, 'proposal'>) {
  const t = useT()
  const { open, busy, error } = useOpenOrigin({
    botId, botName: null, groupId: sourceGroupId, groupName: null, conversationId: sourceConversationId, conversationKind: null, conversationTitle: null, messageId,
  })
  // Comes after the hooks, because React needs them to run in the same order on every render.
  if (!sourceConversationId) return null
  // `||` instead of `??` lets an empty title fall back to the general label too.
  return (
    <div className={styles['source']}>
      {t('workspace.memorySource')} <button type="button" disabled={busy} onClick={open}>{sourceTitle || t('workspace.memorySourceOpen')}</button>
      {error && <p role="alert">{t('chat.topicUnavailable')}</p>}
    </div>
  )
}

/**
 * React escapes the text, so markup inside a memory appears as it was written.
 */
const Quoted = ({ label, text }: { label: string; text: string }) => (
  <div>
    <small>{label}</small>
    <p>{text}</p>
  </div>
)
