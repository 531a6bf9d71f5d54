import type { Database } from '../base/database.ts'

/**
 * The ids, as a JSON list, of one topic or all of a Bot or group, with everything under them: the threads of a topic, and
 * the topics in which the child tasks worked that were started there.
 */
export function topicsWithin(database: Database, scope: 'id' | 'bot_id' | 'group_id', id: string): string {
  const found = database.get<{ ids: string }>(
    `WITH RECURSIVE within (id) AS (
      SELECT id FROM conversations WHERE ${scope} = ?
      UNION SELECT thread.id FROM within JOIN conversations AS thread ON thread.thread_of = within.id
      UNION SELECT own.id FROM within
        JOIN task_instances AS task ON task.source_conversation_id = within.id
        JOIN conversations AS own ON own.id = task.conversation_id AND own.internal_task_id = task.id
    )
    SELECT json_group_array(id) AS ids FROM within`,
    id,
  )
  return found?.ids ?? '[]'
}
