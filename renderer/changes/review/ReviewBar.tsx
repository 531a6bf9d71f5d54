/*
 * Draws the footer under the changes from the review object: a notice, the comments and open
 * findings with their send button, the earlier findings, and the row that asks for the next
 * review. It holds no state of its own; clicks go to the review's methods or to the draft store.
 * Open findings come as cards that can be acted on, earlier ones as a plain list without buttons.
 */
import { type ReactNode, use } from 'react'

import { Button } from '../../kit/Button.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { useT } from '../../kit/texts.ts'
import { CommentCard } from './CommentCard.tsx'
import { DraftCommentsContext } from './comments.ts'
import { FindingCard } from './FindingCard.tsx'
import { findingRef } from './requests.ts'
import styles from './ReviewArea.module.css'
import { ReviewerMenu } from './ReviewerMenu.tsx'
import type { Review, ReviewedChanges } from './useReview.ts'

export interface ReviewBarProps extends Pick<ReviewedChanges, 'files' | 'botName'> {
  review: Review
  /** Beside the reviews. */
  children: ReactNode
}

/** Under the changes: all that is said about them, its way to the Bot, and the next review. */
export function ReviewBar({ review, files, botName, children }: ReviewBarProps) {
  const t = useT()
  const { reviews: { open, earlier, freshness, isClean }, notice, busy, list } = review
  // The review button and the reviewer menu both depend on this: there must be files to look at,
  // and the review must be able to send.
  const canReview = files.length > 0 && review.canSend
  // A trace of a former review, whether it found something or not, changes the button's text from
  // naming the next reviewer to asking again.
  const wasReviewed = open.length > 0 || earlier.length > 0 || isClean
  return (
    <footer className={styles['bar']}>
      {notice && <p role={notice.isError ? 'alert' : 'status'} data-error={notice.isError || undefined}>{t(notice.key, { name: botName })}</p>}
      <Said review={review} botName={botName} />
      {earlier.length > 0 && (
        <Disclosure title={t('agentReview.historyCount', { count: earlier.length })}>
          <p>{t(`agentReview.freshness.${freshness}`)}</p>
          <ul>
            {earlier.map((finding) => <li key={finding.id}><code>{finding.path}</code> {findingRef(t, finding)}<br />{finding.message}</li>)}
          </ul>
        </Disclosure>
      )}
      <div className={styles['row']}>
        {review.isAsked ? <span role="status">{t('agentReview.requested')}</span> : (
          <>
            {isClean && <span>{t('changes.review.clean', { name: review.handle.reviewerName })}</span>}
            {canReview && (
              <Button variant="secondary" disabled={busy} onClick={() => void review.ask()}>
                {wasReviewed ? t('changes.review.again') : t('changes.review.action', { name: review.nextReviewer })}
              </Button>
            )}
            {canReview && list && (
              <ReviewerMenu
                reviewers={list}
                authorName={botName}
                disabled={busy}
                onPick={(botId, isRemembered) => void review.ask(botId, isRemembered)}
                onCreate={() => void review.askNewReviewer()}
                onOpen={review.reloadReviewers}
              />
            )}
          </>
        )}
        <span className={styles['space']} />
        {children}
      </div>
    </footer>
  )
}

/** Each comment can be reached here, also when its file or its line is gone. */
function Said({ review, botName }: { review: Review; botName: string }) {
  const t = useT()
  const drafts = use(DraftCommentsContext)
  // Here "open" is the list of findings, not the comment state of that name.
  const { comments, reviews: { open }, busy, handle: { commentsKey } } = review
  // Of the comments, just these bring up the send and clear buttons; one that is still open or
  // left does not.
  const ready = comments.filter(({ state }) => state === 'ready')
  // A comment whose field is still open counts too once it holds more than blanks. One ready, one
  // left with text and one open but blank make two.
  const shown = comments.filter(({ id, state }) => state !== 'deleted' && drafts.textOf(id).trim() !== '')
  // Looked at apart from the counts below: with the sole comment deleted nothing is counted any
  // more, yet the way to bring it back has to stay.
  const hasDeleted = comments.some(({ state }) => state === 'deleted')
  // Two comments and no open finding give one part and no separator. With neither, the list is
  // empty and the whole row is left out, the send button included.
  const parts = [
    ...(shown.length > 0 ? [t('changes.comment.count', { count: shown.length })] : []),
    ...(open.length > 0 ? [t('changes.review.count', { count: open.length })] : []),
  ]
  return (
    <>
      {hasDeleted && (
        <p role="status" className={styles['row']}>
          {t('changes.comment.deleted')}
          <Button variant="ghost" onClick={() => drafts.restore(commentsKey)}>{t('changes.comment.restore')}</Button>
        </p>
      )}
      {parts.length > 0 && (
        <div className={styles['row']}>
          <Disclosure title={parts.join(' · ')} className={styles['said']}>
            {shown.map((comment) => <CommentCard key={comment.id} comment={comment} hasFile />)}
            {ready.length > 1 && (
              <Button variant="ghost" disabled={busy} onClick={() => drafts.delete(commentsKey, ready.map(({ id }) => id))}>{t('changes.comment.clear')}</Button>
            )}
            {open.map((finding) => <FindingCard key={finding.id} finding={finding} hasFile />)}
          </Disclosure>
          {(ready.length > 0 || open.length > 0) && review.canSend && (
            <Button loading={busy} onClick={() => void review.sendAll()}>
              {ready.length > 0 ? t('changes.comment.send', { name: botName }) : t('changes.review.fixAll')}
            </Button>
          )}
        </div>
      )}
    </>
  )
}
