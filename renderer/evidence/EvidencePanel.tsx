/*
 * Shows the reviews of a topic and, in a fold below them, its full history. The outer component
 * only turns the scope into a key; the inner one holds the folding state and the revision. That
 * revision goes to both lists, and both get raise as their retry, so a retry in one concerns the
 * other too.
 */
import { useState } from 'react'

import { useT } from '../kit/texts.ts'
import styles from './evidence.module.css'
import { EvidenceHistory } from './EvidenceHistory.tsx'
import { ReviewList } from './ReviewList.tsx'
import { Toggle } from './Toggle.tsx'
import { useRevision } from './useRevision.ts'

export interface EvidenceScope {
  botId: string
  conversationId: string
  /** Leaves out reviews of other folders. */
  rootId?: string | undefined
}

export interface EvidencePanelProps extends EvidenceScope {
  /** Always open, under a heading. */
  expanded?: boolean
  hideTitle?: boolean
}

/** What a Bot's work in a topic rests on. It presents records, and never says that something passed. */
export function EvidencePanel({ botId, conversationId, rootId = '', ...panel }: EvidencePanelProps) {
  // Nothing of one conversation is to be seen in another.
  return <Evidence key={`${botId}:${conversationId}:${rootId}`} botId={botId} conversationId={conversationId} rootId={rootId || undefined} {...panel} />
}

/**
 * All state in here lasts as long as the key above: another bot, conversation or folder starts
 * with a new copy, folded and without records read before.
 */
function Evidence({ expanded = false, hideTitle = false, ...scope }: EvidencePanelProps) {
  const t = useT()
  const [isOpened, setOpened] = useState(false)
  const [isHistoryOpen, setHistoryOpen] = useState(false)
  const { revision, raise } = useRevision(scope)
  // With expanded, the panel's own state has no effect, and the title is a plain heading instead
  // of a toggle.
  const isOpen = expanded || isOpened
  // A rootId narrows the reviews to one folder, so the heading speaks of the workspace; without
  // it, of the topic.
  const heading = scope.rootId === undefined ? t('agentReview.topicReviews') : t('agentReview.workspaceReviews')
  return (
    <div className={styles['panel']}>
      {!hideTitle && (expanded ? <h2>{t('agentReview.title')}</h2> : <Toggle isOpen={isOpen} onToggle={() => setOpened(!isOpened)}>{t('agentReview.title')}</Toggle>)}
      {isOpen && (
        <>
          <section aria-label={heading}>
            <h3>{heading}</h3>
            <p className={styles['note']}>{t('agentReview.metadataNotProof')}</p>
            <ReviewList scope={scope} revision={revision} retry={raise} />
          </section>
          <section aria-label={t('agentReview.topicHistory')}>
            <Toggle isOpen={isHistoryOpen} onToggle={() => setHistoryOpen(!isHistoryOpen)}>{t('agentReview.topicHistory')}</Toggle>
            {isHistoryOpen && (
              <>
                <p className={styles['note']}>{t('agentReview.historyNotWorkspaceProof')}</p>
                <EvidenceHistory scope={scope} revision={revision} retry={raise} />
              </>
            )}
          </section>
          <p className={styles['note']}>{t('agentReview.noPass')}</p>
        </>
      )}
    </div>
  )
}
