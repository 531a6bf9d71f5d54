/*
 * Lists a scope's reviews page by page. `read` fetches and checks one page, `useEvidencePages`
 * decides when to call it and joins the answers, and each item becomes a `ReviewRecord` that gets
 * the same revision as the list.
 */
import { useCallback } from 'react'

import type { ReviewSummary } from '#contract/changes/review.ts'

import { useT } from '../kit/texts.ts'
import type { EvidenceScope } from './EvidencePanel.tsx'
import { RecordList } from './RecordList.tsx'
import { ReviewRecord } from './ReviewRecord.tsx'
import { type ReadPage, useEvidencePages } from './useEvidencePages.ts'

const PAGE = 10

interface ReviewListProps {
  scope: EvidenceScope
  revision: number
  retry: () => void
}

export function ReviewList({ scope: { botId, conversationId, rootId }, revision, retry }: ReviewListProps) {
  const t = useT()
  // The paging hook's effect depends on the identity of `read`. Without `useCallback`, each render
  // would abort the reading and start it anew.
  const read = useCallback<ReadPage<ReviewSummary>>(async (peer, before, options) => {
    const page = await peer.call('reviewExecutions.list', { botId, conversationId, ...(rootId && { rootId }), ...(before && { before }), limit: PAGE }, options)
    const isOwn = (review: ReviewSummary): boolean => review.botId === botId && review.conversationId === conversationId && (!rootId || review.rootId === rootId)
    // One foreign review rejects the whole page. `rootId` is compared just when the scope names
    // one.
    if (!page.items.every(isOwn)) throw new Error('Records of another conversation')
    return page
  }, [botId, conversationId, rootId])
  const pages = useEvidencePages(read, revision)
  return (
    <RecordList pages={pages} retry={retry} empty={t('agentReview.noWorkspaceReviews')} moreLabel={t('agentReview.moreReviews')}>
      {pages.items.map((review) => <li key={review.id}><ReviewRecord summary={review} revision={revision} /></li>)}
    </RecordList>
  )
}
