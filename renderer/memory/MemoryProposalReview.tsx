import type { Memory } from '#contract/memory/memory.ts'
import type { MemoryProposal } from '#contract/memory/proposal.ts'

import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './MemoryProposalReview.module.css'

export interface MemoryProposalReviewProps {
  proposal: MemoryProposal
  /** Among them the one that is to be changed. */
  memories?: readonly Memory[] | undefined
  loading?: boolean
  busy: boolean
  /** True accepts. */
  resolve: (accept: boolean) => void
  /** Reads the memories again. */
  retry?: () => void
}

/** What a Bot would like to remember or forget, for the person to decide. */
export function MemoryProposalReview({ proposal, memories, loading = false, busy, resolve, retry }: MemoryProposalReviewProps) {
  const t = useT()
  const { action, text, category, projectPath, projectDiff, moveTargetBotName, moveTargetMemoryId, moveTargetText } = proposal
  const needsTarget = action === 'update' || action === 'remove'
  const target = needsTarget ? memories?.find((memory) => isTarget(memory, proposal)) : undefined
  return (
    <div className={styles['review']}>
      <strong>{t(`workspace.propose.${action}`)} · {t(`workspace.category.${category ?? 'other'}`)}</strong>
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
      {needsTarget && !target && (loading ? <p role="status">{t('common.loading')}</p> : (
        <p role="alert" className={styles['missing']}>
          {t('workspace.memoryTargetUnavailable')}
          {retry && <Button variant="ghost" disabled={busy} onClick={retry}>{t('common.retry')}</Button>}
        </p>
      ))}
      {(action === 'add' || action === 'update') && <Quoted label={t('workspace.memoryReplacement')} text={text} />}
      <div className={styles['actions']}>
        <Button disabled={busy || (needsTarget && (!target || loading))} onClick={() => resolve(true)}>{t(`workspace.confirmMemory.${action}`)}</Button>
        <Button variant="secondary" disabled={busy} onClick={() => resolve(false)}>{t(action === 'move' ? 'workspace.memoryMoveKeep' : 'workspace.reject')}</Button>
      </div>
    </div>
  )
}

/** What all Bots remember of the person is changed only by a proposal that says so. */
function isTarget(memory: Memory, { memoryId, scope, botId }: MemoryProposal): boolean {
  return memory.id === memoryId && (memory.scope === 'user' ? scope === 'user' : memory.botId === botId)
}

const Quoted = ({ label, text }: { label: string; text: string }) => (
  <div>
    <small>{label}</small>
    <p>{text}</p>
  </div>
)
