import { TOPIC_PERMISSIONS_PREFIX } from '../approvals/topicPermissionsRepo.ts'
import { refuse } from '../base/errors.ts'
import type { Store } from '../store.ts'
import { topicsWithin } from './topicsWithin.ts'

export interface RemovedAttachment {
  id: string
  botId: string
  path: string
  textPath: string | null
}

/** Files that belonged to deleted topics. The store deletes them itself; whoever holds one open lets go of it. */
export interface RemovedFiles {
  sessionFiles: string[]
  attachments: RemovedAttachment[]
  attachmentPaths: string[]
}

/** Deletes every topic of a Bot or a group with all that hangs on it, inside the caller's write transaction. */
export function deleteConversations({ database, removedFiles }: Store, scope: 'bot_id' | 'group_id', id: string): RemovedFiles {
  const topicIds = topicsWithin(database, scope, id)
  const topics = 'SELECT value FROM json_each(?1)'
  const messages = `SELECT id FROM messages WHERE conversation_id IN (${topics})`
  const run = (sql: string): void => void database.run(sql, topicIds)

  const ofTopics = `conversation_id IN (${topics}) OR message_id IN (${messages})`
  if (database.get(`SELECT 1 FROM approvals WHERE status = 'pending' AND (${ofTopics})`, topicIds)) {
    refuse('Cancel pending approvals before deletion')
  }
  const sessionFiles = database
    .all<{ file: string }>(
      `SELECT vesk_session_file AS file FROM bot_sessions WHERE conversation_id IN (${topics})
      UNION SELECT vesk_session_file FROM conversations WHERE id IN (${topics}) AND vesk_session_file IS NOT NULL
      UNION SELECT session_file FROM runs WHERE conversation_id IN (${topics}) AND session_file IS NOT NULL`,
      topicIds,
    )
    .map(({ file }) => file)
  const attachments = database.all<RemovedAttachment>(
    `SELECT attachments.id, coalesce(owner_bot_id, messages.bot_id, conversations.bot_id) AS botId, path, text_path AS textPath
    FROM conversations
    JOIN messages ON messages.conversation_id = conversations.id
    JOIN attachments ON attachments.message_id = messages.id
    WHERE conversations.id IN (${topics})`,
    topicIds,
  )

  run(`UPDATE scoped_memories SET source_message_id = NULL WHERE source_message_id IN (${messages})`)
  run(`UPDATE scoped_memory_proposals SET message_id = NULL WHERE message_id IN (${messages})`)
  // Tool calls, attachments and links go with their messages; approvals, drafts, sessions, runs and child tasks with their topic.
  run(`DELETE FROM messages WHERE conversation_id IN (${topics})`)
  run(`DELETE FROM settings WHERE key IN (SELECT '${TOPIC_PERMISSIONS_PREFIX}' || value FROM json_each(?1))`)
  if (scope === 'group_id') database.run('DELETE FROM group_tasks WHERE group_id = ?', id)
  run(`DELETE FROM conversations WHERE id IN (${topics})`)
  removedFiles.deleteAfterCommit()

  const attachmentPaths = attachments.flatMap(({ path, textPath }) => (textPath === null ? [path] : [path, textPath]))
  return { sessionFiles, attachments, attachmentPaths }
}
