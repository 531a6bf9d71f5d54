/*
 * Shows small counts of review findings and draft comments beside the files and folders of a list.
 * Findings come from the review context, while comments come from the drafts store and update with
 * it. A count of zero renders nothing.
 */
import { use } from 'react'

import { useStore } from '../../base/stores/store.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './Badges.module.css'
import { DraftCommentsContext } from './comments.ts'
import { ReviewContext, type ReviewHandle } from './context.ts'

/** How much is said about a file of the list. */
export function FileBadges({ file: { key, display } }: { file: { readonly key: string; readonly display: string } }) {
  // Findings are matched by the displayed path, comments by the file's key. Without a review there
  // are no badges.
  const review = use(ReviewContext)
  if (!review) return null
  return (
    <>
      <Findings count={review.findings.filter(({ path }) => path === display).length} />
      <Comments commentsKey={review.commentsKey} fileKey={key} />
    </>
  )
}

/** In how many files of a folder something was found. */
export function FolderBadge({ folder }: { folder: string }) {
  const { findings = [] }: Partial<ReviewHandle> = use(ReviewContext) ?? {}
  // Counts files, not findings, and only those directly in the folder. For `src/a`, two findings
  // in `src/a/x.ts` make 1, while `src/a/b/y.ts` adds nothing because its folder part is
  // `src/a/b/`.
  const paths = new Set(findings.map(({ path }) => path).filter((path) => path.slice(0, path.lastIndexOf('/') + 1) === `${folder}/`))
  return <Findings count={paths.size} />
}

function Findings({ count }: { count: number }) {
  const t = useT()
  if (count === 0) return null
  const name = t('changes.review.count', { count })
  return <span role="img" aria-label={name} title={name} data-findings className={styles['badge']}>{count}</span>
}

function Comments({ commentsKey, fileKey }: { commentsKey: string; fileKey: string }) {
  const t = useT()
  const drafts = use(DraftCommentsContext)
  // Comments that are still being written are not counted, only those in state `ready`.
  const count = useStore(drafts, () => drafts.of(commentsKey).filter((comment) => comment.fileKey === fileKey && comment.state === 'ready').length)
  if (count === 0) return null
  const name = t('changes.comment.count', { count })
  return <span role="img" aria-label={name} title={name} className={styles['badge']}><Icon name="message" size={12} />{count}</span>
}
