/*
 * Times batches of 100 stored messages, once through the store and once through bare SQL, and
 * returns both as one ratio. Both ways go through the same wrapper and use the same conversation
 * and text, so the difference is what the store adds.
 */
import { randomUUID } from 'node:crypto'

import { type Ratio, sideBySide, timed } from '../ratio.ts'
import type { Chats } from './chats.ts'

const batch = 100
const content = 'The tide turns at six, so we should leave the harbour before that. 潮水六点转向，我们应该在那之前离开港口。'

/** Storing a message, against prepared statements that write the same rows. */
export async function measureWriting({ store, busyBotId, longTopicId }: Chats): Promise<Ratio> {
  const { database } = store
  // Turns a single write into a timed batch. The 100 writes share one transaction, so the cost of
  // committing is spread over them and does not hide that of the writes.
  const write = (one: () => void) => () =>
    timed(async () => database.transaction(() => {
      for (let count = 0; count < batch; count++) one()
    }))
  const bare = (): void => {
    const at = new Date().toISOString()
    database.run(
      `INSERT INTO messages (id, conversation_id, role, content, status, mentions, created_at, updated_at)
      VALUES (?, ?, 'user', ?, 'done', '[]', ?, ?)`,
      randomUUID(),
      longTopicId,
      content,
      at,
      at,
    )
    database.run('UPDATE conversations SET updated_at = ? WHERE id = ?', at, longTopicId)
    // A sidebar entry is found by its kind and the Bot's id, joined as `dm:<id>`.
    database.run('UPDATE sidebar_entries SET unread = 0, hidden_at = NULL WHERE conversation_key = ?', `dm:${busyBotId}`)
  }
  const ours = (): void => void store.messages.create({ conversationId: longTopicId, role: 'user', content, status: 'done' })
  return { name: 'Storing a message / prepared statements for the same rows', ...(await sideBySide(20, write(ours), write(bare))), aim: 2 }
}
