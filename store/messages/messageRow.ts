/*
 * Turns rows of the messages table into checked messages: a query selects the column list, and the
 * parser decodes the JSON in its row before the schema sees it.
 */
import { type Message, MessageSchema } from '#contract/chat/message.ts'
import { AgentErrorCodeSchema } from '#contract/runs/errorCode.ts'

import { columns, defined, parseJson, type Row } from '../base/rows.ts'

export const messageColumns = `${columns(
  'id',
  'conversationId',
  'botId',
  'role',
  'content',
  'status',
  'runId',
  'errorCode',
  'usage',
  'mentions',
  'routineTrigger',
  'createdAt',
  'updatedAt',
)}, import_id IS NOT NULL AS imported, task_result_id AS taskId,
  (SELECT thread_conversation_id FROM group_tasks WHERE id = task_result_id) AS threadId`

/** The message itself; its tool calls and attachments are read for a whole page at once. */
export function parseMessage({ imported, taskId, threadId, ...row }: Row): Message {
  // An unknown error code becomes 'internal', so that it doesn't make the whole message
  // unreadable. A task result needs both its task and that task's thread; otherwise it is left
  // out.
  return MessageSchema.parse(
    defined({
      ...row,
      errorCode: row.errorCode === null ? null : AgentErrorCodeSchema.catch('internal').parse(row.errorCode),
      usage: parseJson(row.usage) ?? null,
      mentions: parseJson(row.mentions),
      routineTrigger: parseJson(row.routineTrigger),
      imported: imported === 1 || undefined,
      taskResult: taskId && threadId ? { taskId, threadId } : undefined,
    }),
  )
}
