/*
 * Joins a file's draft comments and a review's findings into one list of notes, and offers the
 * diff view functions that draw them. A note has a side and a last line, by which it is matched to
 * the line that is being drawn. Notes whose line is not shown are drawn apart, with their place
 * written out on findings. Clicks go to the shared draft store, whose change brings a new list
 * back here.
 */
import { type KeyboardEvent, type ReactNode, use, useMemo } from 'react'

import type { ReviewFinding } from '#contract/changes/review.ts'

import { useStore } from '../../base/stores/store.ts'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { type DiffNotes, DiffNotesContext } from '../diff/notes.ts'
import type { DiffLine } from '../diff/parseHunk.ts'
import { type CommentPlace, type DraftComment, DraftCommentsContext } from './comments.ts'
import { CommentCard } from './CommentCard.tsx'
import { CommentField } from './CommentField.tsx'
import { ReviewContext, type ReviewHandle } from './context.ts'
import { FindingCard } from './FindingCard.tsx'
import styles from './FileNotes.module.css'

export interface FileNotesProps {
  file: { readonly key: string; readonly display: string }
  /** The view of the file. */
  children: ReactNode
}

/** Puts what is said about a file at its lines, and lets the person say more. */
export function FileNotes({ file, children }: FileNotesProps) {
  // With no review around, the file is drawn bare. When one comes or goes, React mounts the
  // children anew, as they move into or out of Notes.
  const review = use(ReviewContext)
  return review ? <Notes review={review} fileKey={file.key} display={file.display}>{children}</Notes> : children
}

type Noted = { readonly place: Pick<CommentPlace, 'side' | 'to'> } & ({ readonly comment: DraftComment } | { readonly finding: ReviewFinding })

function Notes({ review, fileKey, display, children }: { review: ReviewHandle; fileKey: string; display: string; children: ReactNode }) {
  const t = useT()
  const drafts = use(DraftCommentsContext)
  const { commentsKey, findings } = review
  // Comments that were left or deleted stay in the store but are not drawn at the file; the bar
  // still lists a left one that has text.
  const comments = useStore(drafts, () => drafts.of(commentsKey).filter((comment) => comment.fileKey === fileKey && (comment.state === 'open' || comment.state === 'ready')))
  const notes = useMemo((): DiffNotes => {
    const noted: Noted[] = [
      ...findings.filter(({ path }) => path === display).map((finding): Noted => (
        { finding, place: finding.line === null ? { side: 'file', to: 0 } : { side: 'new', to: finding.endLine ?? finding.line } }
      )),
      ...comments.map((comment) => ({ comment, place: comment })),
    ]
    const begin = (place: Pick<CommentPlace, 'side' | 'to'>, grows = false): void =>
      drafts.begin(commentsKey, { fileKey, display, side: place.side, from: place.to, to: place.to }, grows)
    const draw = (some: readonly Noted[], hasPlace: boolean): ReactNode => some.length > 0 && (
      <div className={hasPlace ? styles['inline'] : styles['above']}>
        {some.map((note) => ('finding' in note
          ? <FindingCard key={note.finding.id} finding={note.finding} hasPlace={hasPlace} />
          : note.comment.state === 'open' ? <CommentField key={note.comment.id} comment={note.comment} /> : <CommentCard key={note.comment.id} comment={note.comment} />))}
      </div>
    )
    return {
      file: (
        <div className={styles['file']}>
          <Button variant="ghost" title={t('changes.comment.keys')} onKeyDown={moveAlongLines} onClick={() => begin({ side: 'file', to: 0 })}>
            <Icon name="message" size={14} />
            {t('changes.comment.writeFile')}
          </Button>
          {draw(noted.filter(({ place }) => place.side === 'file'), false)}
        </div>
      ),
      beside: (line) => {
        const place = placeOf(line)
        return place && (
          <button
            type="button"
            tabIndex={-1}
            data-comment-line
            aria-label={t(place.side === 'old' ? 'changes.comment.writeOldLine' : 'changes.comment.writeLine', { line: place.to })}
            className={styles['beside']}
            onKeyDown={moveAlongLines}
            onClick={({ shiftKey }) => begin(place, shiftKey)}
          >
            <Icon name="plus" size={12} strokeWidth={2.6} />
          </button>
        )
      },
      below: (line) => {
        const place = noted.length > 0 && placeOf(line)
        return place && draw(noted.filter((note) => note.place.side === place.side && note.place.to === place.to), true)
      },
      outside: (isShown) => draw(noted.filter(({ place: { side, to } }) => side !== 'file' && !isShown(side, to)), false),
    }
  }, [t, drafts, commentsKey, findings, comments, fileKey, display])
  return <DiffNotesContext value={notes}>{children}</DiffNotesContext>
}

/** A line that is still there is known by its newer number. */
function placeOf(line: DiffLine): { side: 'old' | 'new'; to: number } | undefined {
  if (line.new !== null) return { side: 'new', to: line.new }
  return line.old === null ? undefined : { side: 'old', to: line.old }
}

/** The lines are one stop of the Tab key together: the arrows lead from the file's own button to them and along them. */
function moveAlongLines(event: KeyboardEvent<HTMLButtonElement>): void {
  const by = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0
  const view = event.currentTarget.closest('section')
  if (by === 0 || !view) return
  // The pressed button comes first, then the line buttons in document order. From the file's own
  // button the position is 0, so Down leads to the first line. A line button occurs twice, and
  // lastIndexOf takes its real position: the second line, at 2, goes Down to 3 and Up to 1.
  const buttons = [event.currentTarget, ...view.querySelectorAll<HTMLButtonElement>('[data-comment-line]')]
  const here = event.currentTarget.dataset['commentLine'] === undefined ? 0 : buttons.lastIndexOf(event.currentTarget)
  // Past the last line there is no button and the focus stays, yet the key is still kept from
  // scrolling the view.
  event.preventDefault()
  buttons[here + by]?.focus()
}
