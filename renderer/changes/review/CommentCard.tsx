/*
 * Shows one draft comment as a card with its place, state and text. The comment's data comes in as
 * a prop, but its text is read live from the drafts store by id. Both buttons act on that store,
 * under the key that the review context gives.
 */
import { use } from 'react'

import { useStore } from '../../base/stores/store.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { commentRef, type DraftComment, DraftCommentsContext } from './comments.ts'
import { ReviewContext } from './context.ts'
import styles from './notes.module.css'

/** A comment that waits to be sent. */
export function CommentCard({ comment, hasFile = false }: { comment: DraftComment; hasFile?: boolean }) {
  const t = useT()
  const drafts = use(DraftCommentsContext)
  // Outside a review the key falls back to an empty string, so the card still renders.
  const { commentsKey = '' } = use(ReviewContext) ?? {}
  const { id, display, state } = comment
  const text = useStore(drafts, () => drafts.textOf(id))
  return (
    <div role="note" className={styles['card']}>
      <p className={styles['head']}>
        <strong>{hasFile ? display : t('changes.comment.mine')}</strong>
        <span>{commentRef(t, comment)} · {t(state === 'ready' ? 'changes.comment.pending' : 'changes.comment.unfinished')}</span>
      </p>
      <p className={styles['text']}>{text}</p>
      <div className={styles['actions']}>
        <Button variant="ghost" onClick={() => drafts.delete(commentsKey, [id])}>{t('changes.comment.delete')}</Button>
        {state !== 'ready' && <Button variant="secondary" onClick={() => drafts.finish(commentsKey, id)}>{t('changes.comment.add')}</Button>}
      </div>
    </div>
  )
}
