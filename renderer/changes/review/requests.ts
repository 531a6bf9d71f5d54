/*
 * Writes the messages for a Bot as text with Markdown lists: comments, findings, or the files to
 * review. Comments and findings share one item format and one way of naming their lines, so both
 * read alike. The fixed wording comes from the translator passed in, and nothing is sent from
 * here.
 */
import type { ReviewFinding, ReviewScope } from '#contract/changes/review.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { type CommentPlace, commentRef } from './comments.ts'

/** A Bot finds the rest by itself. */
const REVIEW_LISTED = 50

/** An item of a list in Markdown, whose later lines belong to it. */
const item = (mark: string, path: string, place: string, text: string): string => `${mark} \`${path}\` ${place}: ${text.trim().replaceAll(/\r?\n/g, '\n   ')}`

export function commentsMessage(t: Translator, comments: readonly (CommentPlace & { text: string })[]): string {
  const items = comments.map((comment, index) => item(`${index + 1}.`, comment.display, commentRef(t, comment), comment.text))
  return [t('changes.comment.messageIntro', { count: comments.length }), '', ...items].join('\n')
}

export function findingRef(t: Translator, { line, endLine }: Pick<ReviewFinding, 'line' | 'endLine'>): string {
  return commentRef(t, { fileKey: '', display: '', side: line === null ? 'file' : 'new', from: line ?? 0, to: endLine ?? line ?? 0 })
}

export const findingsList = (t: Translator, findings: readonly ReviewFinding[], intro: TextKey): string =>
  [t(intro), '', ...findings.map((finding, index) => item(`${index + 1}.`, finding.path, `${findingRef(t, finding)} (${t(`changes.severity.${finding.severity}`)})`, finding.message))].join('\n')

/** Has a Bot look at findings before it acts on them. */
export const fixMessage = (t: Translator, body: string): string => `${t('agentReview.legacyFix')}\n\n${body}`

export const fixOneMessage = (t: Translator, finding: ReviewFinding): string => findingsList(t, [finding], 'changes.review.fixOneMessage')

export interface ReviewedFile {
  readonly display: string
  readonly generated: boolean
}

export function reviewMessage(t: Translator, scope: ReviewScope, files: readonly ReviewedFile[]): string {
  // Generated files are taken out before the cut, so they use up none of the fifty places.
  const listed = files.filter(({ generated }) => !generated).slice(0, REVIEW_LISTED)
  // Counts the generated files too: of 60 files with 5 generated, 50 are listed and 10 are
  // reported as more.
  const hidden = files.length - listed.length
  return [
    t(scope === 'turn' ? 'changes.review.messageTurn' : 'changes.review.messageUncommitted', { count: files.length }),
    '',
    ...listed.map(({ display }) => `- ${display}`),
    ...(hidden > 0 ? [t('changes.review.messageMore', { count: hidden })] : []),
    '',
    t('changes.review.messageRules'),
  ].join('\n')
}
