/*
 * Provides example reviews and delivery records, and a peer that answers for them without a real
 * brain. The constants build on each other by spreading, so ids, topic and snapshot agree across
 * them, which the readers check. `exampleEvidence` connects two peers, registers the handlers on
 * one end and returns the other for the interface to call.
 */
import type { ReviewFinding, ReviewSummary } from '#contract/changes/review.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'

/**
 * Pads the number to the last twelve digits: `id(10)` ends in `000000000010`, so ids differ as
 * long as the numbers do.
 */
export const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
export const exampleTopic = { botId: id(1), conversationId: id(2) }
const createdAt = '2026-03-04T08:12:00.000Z'

/**
 * The other reviews are copies of this one and keep its topic, root and hash, so they pass the
 * ownership check in `ReviewList`.
 */
const review: ReviewSummary = {
  ...exampleTopic, id: id(10), parentRunId: id(3), taskId: id(4), rootId: 'home', status: 'done', scope: 'turn', freshness: 'current', findingsCount: 2,
  snapshotHash: 'a'.repeat(64), coverage: { capturedFiles: 7, complete: false }, createdAt, updatedAt: createdAt,
}
export const exampleReviews: readonly ReviewSummary[] = [
  review, { ...review, id: id(11), status: 'running', findingsCount: 0 }, { ...review, id: id(12), status: 'interrupted', findingsCount: 0 },
]
const record = { ...exampleTopic, rootRunId: id(3), runId: id(3), createdAt }
/**
 * `as const` keeps `kind` and the statuses as literal types; widened to `string` they would no
 * longer fit `DeliveryEvidence`.
 */
const command = { ...record, kind: 'command', toolCallId: 'call-1', toolStatus: 'done', durationMs: 4000, logAvailable: true } as const
const history: readonly DeliveryEvidence[] = [
  { ...command, id: id(20), exitCode: 0 },
  { ...command, id: id(21), exitCode: null, toolStatus: 'aborted', logAvailable: false },
  { ...record, id: id(22), kind: 'unverified', label: 'The page also works in older browsers', source: 'agent' },
]
const finding: ReviewFinding = {
  id: id(30), runId: id(5), path: 'src/session.ts', line: 42, endLine: 44, severity: 'security', state: 'open', createdAt,
  message: 'The token is compared piece by piece, so its beginning can be guessed from the time that takes. Compare all of it with timingSafeEqual.',
}

/** Knows a topic with reviews and records. */
export function exampleEvidence(): BrainPeer {
  const [peer, brain] = connectedPeers(Methods, Events)
  // An unknown id throws inside the handler, so the caller gets a failed call and not an empty
  // answer.
  const find = <Item extends { readonly id: string }>(items: readonly Item[], wanted: string): Item => {
    const found = items.find((item) => item.id === wanted)
    if (!found) throw new Error('unknown')
    return found
  }
  // The same three come back whatever is asked, and `next: null` ends the paging.
  brain.handle('reviewExecutions.list', () => ({ items: [...exampleReviews], next: null }))
  brain.handle('reviewExecutions.get', (wanted) => find(exampleReviews, wanted.id))
  // Echoes the id asked for and the hash shared by the examples, so `ReviewFindings` accepts the
  // answer for each of them. The second finding has no line, which shows its path alone.
  brain.handle('reviewExecutions.findings', ({ id: reviewId }) => ({
    reviewId, snapshotHash: review.snapshotHash, freshness: 'current', truncated: false,
    findings: [finding, { ...finding, id: id(31), path: 'src/routes/login.ts', line: null, endLine: null, message: 'Nothing tests a wrong password.' }],
  }))
  brain.handle('deliveryEvidence.list', () => ({ items: [...history], next: id(22) }))
  brain.handle('deliveryEvidence.get', (wanted) => find(history, wanted.id))
  return peer
}
