/*
 * Renders the field in which a draft comment is written, and takes its text from the drafts store
 * on each change. Leaving and finishing, by button or by key, are both handed to that store. The
 * store can also ask for the focus by setting `wanted` to this comment's id.
 */
import { type KeyboardEvent, use, useEffect, useRef } from 'react'

import { useStore } from '../../base/stores/store.ts'
import { Button } from '../../kit/Button.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import { commentRef, type DraftComment, DraftCommentsContext } from './comments.ts'
import { ReviewContext } from './context.ts'
import styles from './notes.module.css'

const MAX_LENGTH = 4000

/** Where a comment is written. Each key is kept outside, so that nothing that happens to the page costs a word. */
export function CommentField({ comment }: { comment: DraftComment }) {
  const t = useT()
  const drafts = use(DraftCommentsContext)
  const { commentsKey = '', botName = '' } = use(ReviewContext) ?? {}
  const { id, side, from, to } = comment
  const text = useStore(drafts, () => drafts.textOf(id))
  const isWanted = useStore(drafts, ({ wanted }) => wanted === id)
  const root = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isWanted) return
    // Focusing would scroll the page by itself, so that is turned off and the whole card is moved
    // into view by the shortest way.
    root.current?.querySelector('textarea')?.focus({ preventScroll: true })
    root.current?.scrollIntoView({ block: 'nearest' })
    // Clears the wish once it is met, so that a field mounted later with the same id doesn't take
    // the focus again.
    drafts.patch({ wanted: undefined })
  }, [isWanted, drafts])

  const isBlank = text.trim() === ''
  const pressKey = (event: KeyboardEvent): void => {
    // While an input method is composing, Enter and Escape belong to it and must not finish or
    // leave the comment.
    if (event.nativeEvent.isComposing) return
    const isSend = event.key === 'Enter' && (event.metaKey || event.ctrlKey)
    // The pane around it has keys of its own.
    if (!event.metaKey && !event.ctrlKey) event.stopPropagation()
    // Plain Enter ends here and makes a new line; Ctrl or Cmd with Enter finishes the comment,
    // Escape leaves it.
    if (event.key !== 'Escape' && !isSend) return
    event.preventDefault()
    if (isSend) drafts.finish(commentsKey, id)
    else drafts.leave(commentsKey, id)
  }
  return (
    <div ref={root} role="group" aria-label={t('changes.comment.write')} className={styles['card']}>
      <p className={styles['head']}>
        <strong>{t('changes.comment.write')}</strong>
        <span>{commentRef(t, comment)}</span>
      </p>
      <TextArea
        hideLabel
        label={t('changes.comment.write')}
        placeholder={t('changes.comment.placeholder', { name: botName })}
        rows={2}
        maxLength={MAX_LENGTH}
        value={text}
        onChange={({ target }) => drafts.write(id, target.value)}
        onKeyDown={pressKey}
      />
      {side === 'new' && from === to && <p className={styles['hint']}>{t('changes.comment.shiftHint')}</p>}
      <div className={styles['actions']}>
        <Button variant="ghost" onClick={() => drafts.leave(commentsKey, id)}>{t('common.cancel')}</Button>
        <Button disabled={isBlank} onClick={() => drafts.finish(commentsKey, id)}>{t('changes.comment.add')}</Button>
      </div>
    </div>
  )
}
