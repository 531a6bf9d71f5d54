/*
 * Gives the inbox its pending approvals and its unanswered questions. SQL alone picks the rows,
 * and the full record is loaded only when an item is built, which throws if the record no longer
 * serves.
 */
import { userQuestionPause } from '#contract/execution/question.ts'

import type { Store } from '../store.ts'
import type { InboxRow, InboxSource, ItemOf } from './source.ts'

/**
 * One select serves both kinds; a routine run's id is what tells them apart.
 */
const waiting = "SELECT iif(routine_run_id IS NULL, 'approval', 'routine_approval') AS kind, id, created_at AS at, message_id AS messageId FROM approvals WHERE status = 'pending'"
/**
 * The condition becomes part of the SQL, so it must be fixed text. Counts may overlap: a pending
 * draft also counts under one of the two approval kinds.
 */
const countOf = (condition: string): string => `SELECT count(*) AS count FROM approvals WHERE status = 'pending' AND ${condition}`

/** What Bots and routines ask leave for. */
export const approvalInboxSource = {
  select: waiting,
  counts: {
    approval: countOf('routine_run_id IS NULL'),
    routine_approval: countOf('routine_run_id IS NOT NULL'),
    draft: countOf("request -> '$.draft' IS NOT NULL"),
  },
  // Rows of both approval kinds come here. An approval without a conversation that can be found
  // throws as well.
  item(store: Store, { id }: InboxRow): ItemOf<'approval'> {
    const approval = store.approvals.get(id)
    const topic = approval?.conversationId && store.topics.get(approval.conversationId)
    if (!approval || !topic) throw new Error('approval_inbox_unavailable')
    return { approval, conversationId: topic.id, conversationKind: topic.kind }
  },
} satisfies InboxSource

/** Begins as its index is written, which serves no other condition. Replies also stop without a question, as after a plan. */
const questions = `FROM messages JOIN conversations AS topic ON topic.id = conversation_id AND topic.archived_at IS NULL
  WHERE json_extract(usage, '$.executionPause') IS NOT NULL AND json_extract(usage, '$.executionPause.answer') IS NULL AND status = 'done'
    AND json_extract(usage, '$.executionPause.question') IS NOT NULL AND json_extract(usage, '$.executionPause.sourceMessageId') IS NULL`

/** What Bots want to know before they go on. */
export const questionInboxSource = {
  select: `SELECT 'user_question' AS kind, messages.id AS id, messages.created_at AS at, messages.id AS messageId ${questions}`,
  counts: { user_question: `SELECT count(*) AS count ${questions}` },
  // The select gives the message's id as both id and messageId, so either names the message to
  // load.
  item(store: Store, { messageId }: InboxRow): ItemOf<'user_question'> {
    const message = store.messages.get(messageId)
    const pause = message && userQuestionPause(message)
    if (!pause) throw new Error('question_inbox_unavailable')
    return { message, pause }
  },
} satisfies InboxSource
