/*
 * Gathers the drafts a person wrote, the findings of the latest review and the choice of reviewer,
 * and turns them into messages to the Bot. Each action runs through one wrapper that holds the
 * busy flag and the notice, and sending goes through one function that reports whether the Bot
 * accepted. Drafts and findings change their state after acceptance, so a message that fails
 * leaves them as they were. A small state machine follows a requested review from sending to the
 * end of its run.
 */
import { use, useEffect, useState } from 'react'

import type { ReviewFinding, ReviewScope } from '#contract/changes/review.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { useT } from '../../kit/texts.ts'
import { DraftCommentsContext } from './comments.ts'
import type { ReviewHandle } from './context.ts'
import { commentsMessage, findingsList, fixMessage, fixOneMessage, type ReviewedFile, reviewMessage } from './requests.ts'
import { REVIEWER_ROLE } from './ReviewerMenu.tsx'
import { useReviewers } from './useReviewers.ts'
import { useReviews } from './useReviews.ts'

const SET_MS = 10_000
const CREATE_MS = 60_000
/** By then a run that reviews has begun. */
const BEGIN_MS = 15_000

export interface ReviewedChanges {
  /** The same object while it names the same. */
  target: ChangesTarget
  /** What of the folder is shown; without one nothing is said about it. */
  scope: ReviewScope | undefined
  files: readonly ReviewedFile[]
  botName: string
  /** The Bot works. */
  running: boolean
  /** Says something to the Bot; resolves to whether it was accepted. */
  send: ((text: string) => Promise<boolean>) | undefined
}

interface Notice {
  key: TextKey
  isError: boolean
}

/** Connects what is said about changes with the Bot that made them. */
export function useReview({ target, scope, files, botName, running, send }: ReviewedChanges) {
  const t = useT()
  const { peer } = useRpc()
  const drafts = use(DraftCommentsContext)
  const reviews = useReviews(target, running)
  const reviewers = useReviewers(target)
  const [busy, setBusy] = useState(false)
  const [notice, setNotice] = useState<Notice>()
  const { isAsked, setAsked } = useAsked(running)
  const commentsKey = `${target.conversationKey}|${target.topicId ?? ''}`
  const comments = useStore(drafts, () => drafts.of(commentsKey))
  const { list } = reviewers
  const reviewer = list?.bots.find(({ id }) => id === list.reviewerId)

  // The work has to resolve even when it fails, because busy is cleared after it. That is why say
  // and askFor turn failures into a notice instead of throwing.
  const attempt = async (work: () => Promise<Notice>): Promise<void> => {
    setBusy(true)
    setNotice(undefined)
    setNotice(await work())
    setBusy(false)
  }
  // A missing send and a rejected one both count as not accepted. The callback runs on acceptance
  // alone, so that is the place for changes that must not happen after a failure.
  const say = async (text: string, done: TextKey, accepted: () => void): Promise<Notice> => {
    const isAccepted = (await send?.(text).catch(() => false)) ?? false
    if (isAccepted) accepted()
    return { key: isAccepted ? done : 'changes.comment.notSent', isError: !isAccepted }
  }
  const fix = (finding: ReviewFinding): Promise<void> =>
    attempt(() => say(fixMessage(t, fixOneMessage(t, finding)), 'changes.review.fixSent', () => void reviews.update([finding.id], 'sent')))

  /** All that is ready: comments that are written meanwhile stay. */
  const sendAll = (): Promise<void> => {
    // Texts and ids are taken before the wait, so what is dropped afterwards is what was sent.
    const ready = comments.filter(({ state }) => state === 'ready').map((comment) => ({ ...comment, text: drafts.textOf(comment.id) }))
    const { open } = reviews
    // Two ready comments and one open finding give the comments, then the findings under the short
    // intro, and the notice speaks of comments. With no ready comment the findings come alone
    // under the full message, and the notice speaks of fixes.
    const body = [
      ...(ready.length > 0 ? [commentsMessage(t, ready)] : []),
      ...(open.length > 0 ? [findingsList(t, open, ready.length > 0 ? 'changes.review.fixIntro' : 'changes.review.fixAllMessage')] : []),
    ].join('\n\n')
    return attempt(() => say(open.length > 0 ? fixMessage(t, body) : body, ready.length > 0 ? 'changes.comment.sent' : 'changes.review.fixSent', () => {
      drafts.drop(commentsKey, ready.map(({ id }) => id))
      void reviews.update(open.map(({ id }) => id), 'sent')
    }))
  }

  // The reviewer is set before the request is sent, and a failure there returns early, so no
  // request goes out for a reviewer that wasn't set. While the list isn't loaded, setting is
  // skipped and the request goes out as it is.
  const askFor = async (botId: string | undefined, name: string | undefined, isRemembered: boolean): Promise<Notice> => {
    if (!scope) return { key: 'changes.reviewer.failed', isError: true }
    if (list && botId !== undefined) {
      try {
        await requirePeer(peer).call('changes.reviewerSet', { ...target, botId, review: { scope } }, { timeoutMs: SET_MS })
        // Stored with the Bot that made the changes, and skipped when the choice is its default
        // already.
        if (isRemembered && botId !== list.defaultId) await requirePeer(peer).call('bots.update', { botId: list.authorId, reviewBotId: botId }, { timeoutMs: SET_MS })
      } catch {
        return { key: 'changes.reviewer.failed', isError: true }
      }
    }
    const request = [
      t('agentReview.request'),
      ...(name !== undefined && botId !== list?.authorId ? [t('changes.reviewer.request', { name })] : []),
      reviewMessage(t, scope, files),
    ]
    const told = await say(request.join('\n\n'), 'agentReview.requested', () => setAsked('sent'))
    // Also after a refusal, since the reviewer may have been set by then.
    reviewers.reload()
    return told
  }
  const ask = (botId = reviewer?.id, isRemembered = false): Promise<void> =>
    attempt(() => askFor(botId, list?.bots.find(({ id }) => id === botId)?.name, isRemembered))
  // The loaded list doesn't hold the new Bot yet, so its name comes from the answer that created
  // it rather than from a lookup as in ask.
  const askNewReviewer = (): Promise<void> => attempt(async () => {
    try {
      const { bot } = await requirePeer(peer).call('builtin.createBot', { roleId: REVIEWER_ROLE }, { timeoutMs: CREATE_MS })
      return await askFor(bot.id, bot.name, true)
    } catch {
      return { key: 'changes.reviewer.failed', isError: true }
    }
  })

  const reviewerName = reviews.reviewerName ?? botName
  const handle: ReviewHandle = {
    commentsKey, botName, reviewerName, findings: reviews.open, busy,
    ignore: ({ id }) => void reviews.update([id], 'dismissed'),
    fix: (finding) => void fix(finding),
  }
  return {
    handle, comments, reviews, list, nextReviewer: reviewer?.name ?? botName, reloadReviewers: reviewers.reload,
    // That a review was asked for shows until it has ended, and no longer.
    busy, notice: notice?.key === 'agentReview.requested' ? undefined : notice, isAsked, canSend: send !== undefined, sendAll, ask, askNewReviewer,
  }
}

export type Review = ReturnType<typeof useReview>

/** Whether a review was asked for, until the run that it began has ended. */
function useAsked(running: boolean) {
  const [asked, setAsked] = useState<'sent' | 'begun'>()
  // Asked while idle, this goes from sent to begun when running turns true, and to undefined when
  // it turns false. Without the middle step, the idle moment before the run would look like its
  // end.
  if (asked === 'sent' && running) setAsked('begun')
  if (asked === 'begun' && !running) setAsked(undefined)
  useEffect(() => {
    // The time limit holds for sent alone: on begun the cleanup stops the timer, so a run longer
    // than 15 seconds still counts as asked for.
    if (asked !== 'sent') return
    const timer = setTimeout(() => setAsked(undefined), BEGIN_MS)
    return () => clearTimeout(timer)
  }, [asked])
  return { isAsked: asked !== undefined, setAsked }
}
