/*
 * Reads the findings for a target and splits them by whether they still fit the files. A counter
 * drives the reading: the end of a run, a change event or a failed update raises it, and the
 * effect then aborts the old request and starts another. Answers carry the target they belong to,
 * so those of another are not shown.
 */
import { useEffect, useMemo, useRef, useState } from 'react'

import type { ReviewFinding, ReviewFreshness } from '#contract/changes/review.ts'
import type { ChangesReviewMethods } from '#contract/changes/reviewMethods.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { Result } from '#contract/rpc/tables.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'

const READ_MS = 30_000
/** A reviewer often notes several findings one after the other. */
const SETTLE_MS = 300
const SETTLE_FILES_MS = 1000

type Reviews = Result<typeof ChangesReviewMethods, 'changes.reviews'>

const noFindings: readonly ReviewFinding[] = []

/** What the latest review of a folder found. It stays while it is read again, so that nothing flickers as a Bot works. */
export function useReviews(target: ChangesTarget, running: boolean) {
  const { peer } = useRpc()
  const [answer, setAnswer] = useState<{ of: ChangesTarget; reviews: Reviews }>()
  const [round, setRound] = useState(0)
  const [wasRunning, setRan] = useState(running)
  // Compared while rendering, so a reading starts when a run ends and not when it begins.
  if (wasRunning !== running) {
    setRan(running)
    if (!running) setRound((now) => now + 1)
  }
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    void peer?.call('changes.reviews', target, { signal, timeoutMs: READ_MS }).then(
      (reviews) => !signal.aborted && setAnswer({ of: target, reviews }),
      // The findings lie over a diff that is readable without them.
      () => !signal.aborted && setAnswer((last) => last && { ...last, reviews: { ...last.reviews, freshness: 'unavailable' } }),
    )
    return () => request.abort()
  }, [peer, target, round])

  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [target])
  useRpcEvent('changes.changed', ({ reason, conversationKey, topicId }) => {
    // An event without a conversation concerns all of them, and one without a topic concerns each
    // topic of its conversation.
    const isElsewhere = conversationKey !== undefined && (conversationKey !== target.conversationKey || (topicId !== undefined && topicId !== target.topicId))
    if (reason === 'stats' || isElsewhere) return
    // Each event restarts the wait: three findings 100 ms apart lead to one reading, 300 ms after
    // the last.
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setRound((now) => now + 1), reason === 'review' ? SETTLE_MS : SETTLE_FILES_MS)
  })

  // Compared by identity, so the caller must keep the same target object between renders; a fresh
  // one hides the answer and starts a new reading.
  const reviews = answer?.of === target ? answer.reviews : undefined
  const update = async (ids: readonly string[], state: ReviewFinding['state']): Promise<void> => {
    if (ids.length === 0 || !peer) return
    // Shown before the brain confirms; if the call fails, reading again brings back what it really
    // holds.
    setAnswer((last) => last && { ...last, reviews: { ...last.reviews, findings: last.reviews.findings.map((finding) => (ids.includes(finding.id) ? { ...finding, state } : finding)) } })
    try {
      await peer.call('changes.reviewUpdate', { ...target, ids: [...ids], state })
    } catch {
      setRound((now) => now + 1)
    }
  }
  // With any other freshness the findings move from open to earlier, and isClean is false even
  // when there are none.
  const isCurrent = reviews?.freshness === 'current'
  const findings = reviews?.findings ?? noFindings
  const freshness: ReviewFreshness = reviews?.freshness ?? 'checking'
  return {
    open: useMemo(() => (isCurrent ? findings.filter(({ state }) => state === 'open') : noFindings), [isCurrent, findings]),
    /** Of a review of what the files were before. */
    earlier: isCurrent ? noFindings : findings,
    freshness,
    isClean: isCurrent && reviews.runId !== null && findings.length === 0,
    reviewerName: reviews?.reviewerName,
    update,
  }
}
