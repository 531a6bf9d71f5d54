/*
 * Gives tests a made-up backend: fixed ids, one changed file, builders for findings and Bots, and
 * two connected peers of which one answers the calls. The handlers read the shared "now" when they
 * are called, so a test changes the findings or lines there and then emits an event to have them
 * fetched again.
 */
import type { ReviewFinding } from '#contract/changes/review.ts'
import type { Reviewers } from '#contract/changes/reviewMethods.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../../common/testPeers.ts'

/**
 * The number fills the last twelve digits, so id(7) ends in 000000000007. Bots, topic and runs use
 * small numbers and findings start from 100, which keeps them apart.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const at = '2026-03-04T08:00:00.000Z'

export const exampleTarget = { conversationKey: `dm:${id(1)}`, topicId: id(2) } as const
export const exampleFile = { path: '/home/ana/site/src/session.ts', displayPath: 'src/session.ts', kind: 'modify', added: 2, removed: 1, binary: false, diffAvailable: true } as const
export const exampleVersions = { ...exampleTarget, path: exampleFile.path, scope: 'turn', runId: id(3) } as const

/**
 * The given facts are spread last and win over the defaults; a finding over several lines needs
 * its endLine there.
 */
export const exampleFinding = (index: number, line: number | null, message: string, facts: Partial<ReviewFinding> = {}): ReviewFinding => (
  { id: id(100 + index), runId: id(4), path: exampleFile.displayPath, line, endLine: line, severity: 'bug', message, state: 'open', createdAt: at, ...facts }
)

const bot = (index: number, name: string, facts: Partial<Reviewers['bots'][number]> = {}): Reviewers['bots'][number] => (
  { id: id(index), name, modelId: null, avatarShape: 'blob', avatarColor: 'teal', avatarEyes: 'marks', ...facts }
)

/** A brain that knows one changed file and what a review found in it. */
export function exampleReviews(findings: readonly ReviewFinding[]) {
  const [peer, brain] = connectedPeers(Methods, Events)
  const now = { findings: [...findings], lines: [' import { open } from "./database.ts"', '-const sessions = new Map()', '+const sessions = open("sessions")', '+const limit = 1 / 0', ' '] }
  brain.handle('changes.reviews', () => ({ runId: id(4), freshness: 'current', findings: now.findings, reviewerName: 'Critic' }))
  // Puts a new list in place of the old one, so findings that were handed out before keep their
  // state.
  brain.handle('changes.reviewUpdate', ({ ids, state }) => {
    now.findings = now.findings.map((finding) => (ids.includes(finding.id) ? { ...finding, state } : finding))
    return { ok: true }
  })
  brain.handle('changes.reviewers', () => ({
    authorId: id(1), reviewerId: id(5), defaultId: id(5), recommendedId: id(5), builtinMissing: true,
    bots: [bot(1, 'Rosa', { avatarColor: 'pink' }), bot(6, 'Paul'), bot(5, 'Critic', { avatarColor: 'violet', role: { id: 'code-reviewer', version: 1 } })],
  }))
  brain.handle('changes.reviewerSet', () => ({ ok: true }))
  brain.handle('changes.diff', ({ path }) => {
    const { lines } = now
    // Unchanged lines belong to both sides: the five starting lines make 3 old and 4 new ones, so
    // the header reads -1,3 +1,4.
    const of = (sign: string): number => lines.filter((line) => line.startsWith(sign) || line.startsWith(' ')).length
    const size = { oldStart: 1, oldLines: of('-'), newStart: 1, newLines: of('+') }
    // The digest follows the number of lines, so it stays the same when a test changes their text
    // but not their count.
    return {
      path, binary: false, tooLarge: false, unavailable: null, added: 2, removed: 1,
      hunks: [{ index: 0, header: `@@ -1,${size.oldLines} +1,${size.newLines} @@`, ...size, lines, digest: String(lines.length).padStart(64, '0') }],
    }
  })
  brain.handle('changes.lines', () => ({ lines: [], total: now.lines.length - 1 }))
  return { peer, brain, now }
}
