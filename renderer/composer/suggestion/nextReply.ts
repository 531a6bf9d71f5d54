/*
 * Picks the text key of one suggested next message for a conversation, or nothing. nextReply finds
 * the latest message that isn't a continuation and first rules out the states in which no
 * suggestion fits, such as a reply still streaming or a step that was refused. keyFor then ranks
 * what is left: failures, the recorded reason for a pause, an abort, a question, an open plan, and
 * a general next step last. Nothing is kept between calls, so the result follows from the
 * arguments alone.
 */
import type { Message } from '#contract/chat/message.ts'
import { attachmentContinuationOf, recordedFact } from '#contract/chat/usage.ts'
import type { ExecutionMode } from '#contract/execution/mode.ts'
import type { TodoPlan } from '#contract/execution/todo.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

export interface NextReply {
  /** Changes with the message that it would answer. */
  id: string
  key: TextKey & `nextReply.${string}`
}

export interface ConversationState {
  conversationId: string | undefined
  /** Oldest first. */
  messages: readonly Message[]
  notices: readonly ChatNotice[]
  plan?: TodoPlan | undefined
  mode?: ExecutionMode | undefined
}

/** An agent that isn't set up can't be helped by another message. */
const SETUP_CODES: ReadonlySet<AgentErrorCode> = new Set([
  'agent_unavailable', 'agent_group_task_required', 'agent_folder_required', 'agent_login_required', 'agent_unconfirmed', 'image_unsupported',
])
const PLAN_TOOLS: ReadonlySet<string> = new Set(['todo_list', 'todo_update', 'todo_pause'])

/** Why a reply ended before its work did, and what helps. */
const afterPause: Readonly<Partial<Record<string, NextReply['key']>>> = {
  blocked: 'nextReply.investigate',
  check_blocked: 'nextReply.investigate',
  no_progress: 'nextReply.investigate',
  round_limit: 'nextReply.investigate',
  needs_user: 'nextReply.clarify',
  awaiting_reply: 'nextReply.clarify',
  review: 'nextReply.review',
  review_summary: 'nextReply.review',
  waiting_tasks: 'nextReply.children',
}

/** What the person could want to say next, if the Bot has just said something. */
export function nextReply({ conversationId, messages, notices, plan, mode }: ConversationState): NextReply | undefined {
  // Continuations are passed over here but still count in own below, so a refusal recorded in one
  // also holds the suggestion back.
  const latest = messages.findLast((message) => message.conversationId === conversationId && !isContinuation(message))
  if (!conversationId || !latest || latest.role === 'user' || latest.status === 'streaming') return undefined
  if (latest.errorCode && SETUP_CODES.has(latest.errorCode)) return undefined
  const { runId } = latest
  // A null runId must match nothing: keyFor then sees no check result.
  const told = runId === null ? [] : notices.filter((notice) => 'runId' in notice && notice.runId === runId)
  if (told.some((notice) => 'status' in notice && (notice.status === 'pending' || notice.status === 'running'))) return undefined
  const own = messages.filter((message) => message.conversationId === conversationId)
  if (!own.some(({ role }) => role === 'user')) return undefined
  if (runId !== null && own.some((message) => message.runId === runId && wasRefused(message))) return undefined
  // The message id makes this new for each answer, so a dismissal that was remembered by id
  // doesn't carry over to the next one.
  return { id: `${conversationId}:${latest.id}`, key: keyFor(latest, told, plan, mode) }
}

function keyFor(latest: Message, told: readonly ChatNotice[], plan: TodoPlan | undefined, mode: ExecutionMode | undefined): NextReply['key'] {
  const pause = pauseReason(latest)
  const check = told.findLast((notice) => notice.kind === 'auto_check')?.status
  // Only the last step counts: an error followed by a success reads as a success.
  const step = latest.tools?.findLast(({ tool }) => !PLAN_TOOLS.has(tool))?.status
  const hasFailed =
    latest.role === 'error' || latest.status === 'error' ||
    check === 'failed' || check === 'timeout' || check === 'blocked' ||
    step === 'error' || step === 'blocked'
  if (hasFailed) return 'nextReply.investigate'
  // A reason that the table lacks, such as checkpoint, gives undefined and falls through, so an
  // abort still goes before it.
  const key = pause === undefined ? undefined : afterPause[pause]
  if (key) return key
  if (latest.status === 'aborted') return 'nextReply.stopped'
  if (pause === 'checkpoint') return 'nextReply.nextSteps'
  // Takes the ASCII and the full-width question mark, with white space after it: "Go on? "
  // matches, "Why? Because." doesn't.
  if (/[?？]\s*$/.test(latest.content)) return 'nextReply.clarify'
  // An empty list has no open item and falls through to the last rule, just as a finished plan
  // does.
  if (plan?.items.some(({ status }) => status !== 'done' && status !== 'cancelled')) return mode === 'plan' ? 'nextReply.plan' : 'nextReply.continue'
  return latest.attachments?.some(({ kind }) => kind === 'image') ? 'nextReply.image' : 'nextReply.nextSteps'
}

function pauseReason(message: Message): string | undefined {
  const pause = recordedFact(message, 'executionPause')
  // The shape is checked at run time; a fact without a string reason counts as no pause.
  return typeof pause === 'object' && pause !== null && 'reason' in pause && typeof pause.reason === 'string' ? pause.reason : undefined
}

const isContinuation = (message: Message): boolean => attachmentContinuationOf(message) !== undefined

/** The person said no to a step: they know best how to go on. */
const wasRefused = ({ tools = [] }: Message): boolean =>
  tools.some(({ approval }) => approval?.status === 'denied' && approval.explanation?.some(({ code, effect }) => code === 'approval_user_denied' && effect === 'deny'))
