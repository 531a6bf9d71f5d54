/**
 * The id of a group's main topic: the one that is current, else an active one before an archived one, the latest first.
 * `groupId` is an expression of the query around it, its column named with its table.
 */
export const mainTopicOf = (groupId: string): string => `coalesce(
  (SELECT conversation_id FROM group_current_topics WHERE group_current_topics.group_id = ${groupId}),
  (SELECT topic.id FROM conversations AS topic WHERE topic.group_id = ${groupId} AND topic.kind = 'group'
    ORDER BY topic.archived_at IS NOT NULL, topic.updated_at DESC, topic.id DESC LIMIT 1))`
