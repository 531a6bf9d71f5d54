import type { Database } from '../base/database.ts'
import { refuse } from '../base/errors.ts'

export interface RemovedAttachment {
  id: string
  botId: string
  path: string
  textPath: string | null
}

/** Files that belonged to deleted topics, to be deleted once the deletion has committed. */
export interface RemovedFiles {
  sessionFiles: string[]
  /** With the results of tools that were too long for the event log; relative to the data folder. */
  resultFiles: string[]
  attachments: RemovedAttachment[]
  attachmentPaths: string[]
}

/** Deletes every topic of a Bot or a group with all that hangs on it, inside the caller's write transaction. */
export function deleteConversations(database: Database, scope: 'bot_id' | 'group_id', id: string): RemovedFiles {
  const topics = `SELECT id FROM conversations WHERE ${scope} = ?`
  const messages = `SELECT id FROM messages WHERE conversation_id IN (${topics})`
  const run = (sql: string): void => void database.run(sql, id)

  if (database.get(`SELECT 1 FROM approvals WHERE status = 'pending' AND message_id IN (${messages})`, id)) {
    refuse('Cancel pending approvals before deletion')
  }
  const sessionFiles = database
    .all<{ file: string }>(
      `SELECT vesk_session_file AS file FROM bot_sessions WHERE conversation_id IN (${topics})
      UNION SELECT vesk_session_file FROM conversations WHERE ${scope} = ? AND vesk_session_file IS NOT NULL
      UNION SELECT session_file FROM runs WHERE conversation_id IN (${topics}) AND session_file IS NOT NULL`,
      id,
      id,
      id,
    )
    .map(({ file }) => file)
  const resultFiles = database
    .all<{ file: string }>(
      `SELECT payload ->> '$.result.path' AS file FROM runs JOIN run_events ON run_id = runs.id
      WHERE runs.conversation_id IN (${topics}) AND run_events.kind = 'tool.result' AND file IS NOT NULL`,
      id,
    )
    .map(({ file }) => file)
  const attachments = database.all<RemovedAttachment>(
    `SELECT attachments.id, coalesce(owner_bot_id, messages.bot_id, conversations.bot_id) AS botId, path, text_path AS textPath
    FROM conversations
    JOIN messages ON messages.conversation_id = conversations.id
    JOIN attachments ON attachments.message_id = messages.id
    WHERE conversations.${scope} = ?`,
    id,
  )

  run(`UPDATE scoped_memories SET source_message_id = NULL WHERE source_message_id IN (${messages})`)
  run(`UPDATE scoped_memory_proposals SET message_id = NULL WHERE message_id IN (${messages})`)
  // Tool calls, approvals, drafts, attachments and links go with their messages, sessions and runs with their topic.
  run(`DELETE FROM messages WHERE conversation_id IN (${topics})`)
  if (scope === 'group_id') run('DELETE FROM group_tasks WHERE group_id = ?')
  run(`DELETE FROM conversations WHERE ${scope} = ?`)

  const attachmentPaths = attachments.flatMap(({ path, textPath }) => (textPath === null ? [path] : [path, textPath]))
  return { sessionFiles, resultFiles, attachments, attachmentPaths }
}
