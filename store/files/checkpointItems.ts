import { type FileCheckpoint, FileCheckpointSchema } from '#contract/changes/checkpoint.ts'

import type { Database } from '../base/database.ts'
import { insertRow, json, parseJson, type Row } from '../base/rows.ts'
import { type CheckpointImages, CheckpointImagesSchema } from './checkpointImage.ts'

/** The most files of one checkpoint that are read. */
export const maxItems = 500

/** The files of a checkpoint. */
export interface CheckpointItems {
  items: FileCheckpoint['items']
  /** By the item's id. */
  images: ReadonlyMap<string, CheckpointImages>
}

export function readItems(database: Database, checkpointId: string): CheckpointItems {
  const rows = database.all<Row>(
    `SELECT id, path, kind, reason, before_json AS before, after_json AS after FROM file_checkpoint_items
    WHERE checkpoint_id = ? ORDER BY path LIMIT ${maxItems}`,
    checkpointId,
  )
  const items = rows.map(({ id, path, kind, reason }) => ({ id, path, kind, reason, restorable: reason === null }))
  const images = rows.map(({ id, before, after }) => {
    const stored = { before: parseJson(before) ?? null, after: parseJson(after) ?? null }
    return [String(id), CheckpointImagesSchema.parse(stored)] as const
  })
  return { items: FileCheckpointSchema.shape.items.parse(items), images: new Map(images) }
}

/**
 * Adds files to a checkpoint, inside the caller's write transaction. One that is there already keeps its first version and
 * takes the new last one. A file that the run added had no version before and never gets one: a restore would leave behind
 * what was half made.
 */
export function saveItems(database: Database, checkpointId: string, { items, images }: CheckpointItems): void {
  for (const { id, path, kind, reason } of items) {
    const { before, after } = CheckpointImagesSchema.parse(images.get(id) ?? { before: null, after: null })
    insertRow(
      database,
      'file_checkpoint_items',
      { id, checkpointId, path, kind, beforeJson: json(before), afterJson: json(after), reason },
      `ON CONFLICT (checkpoint_id, path) DO UPDATE SET after_json = excluded.after_json, reason = excluded.reason,
        before_json = iif(kind = 'add', before_json, coalesce(before_json, excluded.before_json))`,
    )
  }
  const stored = (column: string): string =>
    `SELECT ${column} AS image FROM file_checkpoint_items WHERE checkpoint_id = ?1`
  database.run(
    `UPDATE file_checkpoints SET image_bytes = (
      SELECT coalesce(sum(bytes), 0) FROM (
        SELECT max(image ->> '$.bytes') AS bytes FROM (${stored('before_json')} UNION ALL ${stored('after_json')})
        WHERE image IS NOT NULL GROUP BY image ->> '$.blob'))
    WHERE id = ?1`,
    checkpointId,
  )
}
