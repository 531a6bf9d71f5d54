import type { Database } from '../base/database.ts'

/** The agent session files of a group, of one of its topics with the threads under it, or of one member there. */
export function groupSessionFiles(
  database: Database,
  { groupId, conversationId, botId }: { groupId: string; conversationId?: string; botId?: string },
): string[] {
  const files = database.all<{ file: string }>(
    `WITH topics AS (
      SELECT id FROM conversations WHERE group_id = ?1 AND (?2 IS NULL OR id = ?2 OR thread_of = ?2)
    )
    SELECT vesk_session_file AS file FROM bot_sessions
    WHERE conversation_id IN topics AND (?3 IS NULL OR bot_id = ?3)
    UNION SELECT session_file FROM runs
    WHERE conversation_id IN topics AND session_file IS NOT NULL AND (?3 IS NULL OR bot_id = ?3)`,
    groupId,
    conversationId ?? null,
    botId ?? null,
  )
  return files.map(({ file }) => file)
}
