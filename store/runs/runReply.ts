import type { Message } from '#contract/chat/message.ts'
import { attachmentContinuationOf } from '#contract/chat/usage.ts'

import type { Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { messageColumns, parseMessage } from '../messages/messageRow.ts'

/** How a reply ends with its run. */
export function messageStatus(runStatus: string): 'done' | 'aborted' | 'error' {
  if (runStatus === 'done') return 'done'
  return ['aborted', 'cancelled', 'interrupted'].includes(runStatus) ? 'aborted' : 'error'
}

interface ReplyEnd {
  status: 'aborted' | 'error'
  errorCode: string
  stopReason: string | null
  at: string
}

/** Ends messages together with their run; `where` chooses them. The number is how many there were. */
export function endReplies({ database }: Store, { status, errorCode, stopReason, at }: ReplyEnd, where: string, id: string): number {
  return database.run(
    `UPDATE messages SET status = ?, error_code = ?, updated_at = ?,
      usage = json_set(coalesce(usage, '{}'), '$.stopReason', ?)
    WHERE ${where}`,
    status,
    errorCode,
    at,
    stopReason,
    id,
  )
}

/**
 * Marks the reply of a group's wake that was cancelled before it did anything, so that the conversation leaves it out.
 * The number is how many messages that changed.
 */
export function markEmptyCancelledWake({ database }: Store, runId: string): number {
  return database.run(
    `UPDATE messages SET usage = json_set(coalesce(usage, '{}'), '$.silentWake', json('true'))
    WHERE run_id = ?1 AND role = 'assistant' AND status = 'aborted'
      AND EXISTS (SELECT 1 FROM runs
        WHERE id = ?1 AND kind = 'wake' AND group_id IS NOT NULL AND status = 'aborted' AND stop_reason = 'aborted')
      AND NOT EXISTS (SELECT 1 FROM messages AS other
        WHERE other.run_id = ?1 AND (
          trim(other.content) <> '' OR other.role <> 'assistant'
          OR EXISTS (SELECT 1 FROM tool_calls WHERE message_id = other.id)
          OR EXISTS (SELECT 1 FROM attachments WHERE message_id = other.id)
          OR EXISTS (SELECT 1 FROM message_attachment_links WHERE message_id = other.id)))`,
    runId,
  )
}

/** The message that a run ended with: its reply, else the last one that says something. */
export function finalMessage({ database }: Store, runId: string, replyId: string | null): Message | undefined {
  const rows = database.all<Row>(
    `SELECT ${messageColumns} FROM messages WHERE run_id = ? AND status <> 'streaming' ORDER BY id IS ? DESC, rowid DESC`,
    runId,
    replyId,
  )
  return rows.map(parseMessage).find((message) => attachmentContinuationOf(message) === undefined)
}
