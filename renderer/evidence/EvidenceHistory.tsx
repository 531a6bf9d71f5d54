/*
 * Pages through the evidence of one conversation and gives each entry a row that can be opened.
 * Pages are checked when they are read, and reviews are filtered only when they are shown.
 */
import { useCallback } from 'react'

import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'

import { useT } from '../kit/texts.ts'
import { DeliveryRecord } from './DeliveryRecord.tsx'
import type { EvidenceScope } from './EvidencePanel.tsx'
import { RecordList } from './RecordList.tsx'
import { type ReadPage, useEvidencePages } from './useEvidencePages.ts'

const PAGE = 20

interface EvidenceHistoryProps {
  scope: EvidenceScope
  revision: number
  retry: () => void
}

/** All that was run, seen and claimed in a topic, without the reviews that are listed above. */
export function EvidenceHistory({ scope: { botId, conversationId, rootId }, revision, retry }: EvidenceHistoryProps) {
  const t = useT()
  // The function stays the same until the bot or the conversation changes, so a mere render does
  // not hand the hook a new source.
  const read = useCallback<ReadPage<DeliveryEvidence>>(async (peer, before, options) => {
    const page = await peer.call('deliveryEvidence.list', { botId, conversationId, ...(before && { before }), limit: PAGE }, options)
    // A single foreign entry rejects the whole page.
    if (!page.items.every((entry) => entry.botId === botId && entry.conversationId === conversationId)) throw new Error('Records of another conversation')
    return page
  }, [botId, conversationId])
  const pages = useEvidencePages(read, revision)
  // Without a rootId no review is shown; with rootId 'a', reviews of 'a' are left out and those of
  // 'b' stay. As this happens after reading, a page of twenty can give fewer rows.
  const shown = pages.items.filter((entry) => entry.kind !== 'review' || (rootId !== undefined && entry.review.rootId !== rootId))
  return (
    <RecordList pages={pages} retry={retry} empty={t('agentReview.noTopicRecords')} moreLabel={t('agentReview.more')}>
      {shown.map((entry) => <li key={entry.id}><DeliveryRecord entry={entry} revision={revision} /></li>)}
    </RecordList>
  )
}
