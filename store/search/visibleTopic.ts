import { visibleImportedRows } from '../base/importVisibility.ts'

/** The condition that the content of `topic` may be shown. */
export const visibleTopic = `topic.archived_at IS NULL AND topic.internal_task_id IS NULL AND ${visibleImportedRows('topic.import_id')}
  AND (topic.bot_id IS NULL OR EXISTS (SELECT 1 FROM bots WHERE bots.id = topic.bot_id AND bots.archived_at IS NULL))`
