import type { Database } from '../base/database.ts'
import { visibleImportedRows } from '../base/importVisibility.ts'

/** Before a message is deleted: makes each of its attachments that of another message that shows it, if one does and stays. */
export function passOnAttachments(database: Database, messageId: string): void {
  const shown = database.all<{ id: string; heirId: string }>(
    `SELECT attachments.id, (
      SELECT heir.id FROM message_attachment_links AS link JOIN messages AS heir ON heir.id = link.message_id
      WHERE link.attachment_id = attachments.id AND heir.id <> ?1 AND ${visibleImportedRows('heir.import_id')} LIMIT 1
    ) AS heirId
    FROM attachments WHERE message_id = ?1 AND heirId IS NOT NULL`,
    messageId,
  )
  for (const { id, heirId } of shown) {
    database.run('UPDATE attachments SET message_id = ? WHERE id = ?', heirId, id)
    database.run('DELETE FROM message_attachment_links WHERE message_id = ? AND attachment_id = ?', heirId, id)
  }
}
