/*
 * Stores 5,000 messages as one import, then removes that import through a cleanup thread while a
 * timer keeps writing to a long conversation. The timer's callback notes how long each write took
 * and how large the log was, and both feed the ratios at the end. The order matters: the log is
 * emptied between storing and undoing, and the timer stops before the messages are counted. Two
 * checks throw if rows or search entries are missing, so no figures come from a removal that broke
 * something.
 */
import { statSync } from 'node:fs'

import { openCleanupThread } from '#store/imports/cleanupThread.ts'
import { removeImport } from '#store/imports/removeImport.ts'
import { databaseFile } from '#store/base/databaseFile.ts'
import { insertRow } from '#store/testStore.ts'

import { type Ratio, timed } from '../ratio.ts'
import type { Chats } from './chats.ts'

const importedMessages = 5_000
const limitMs = 50
const pauseMs = 5

/**
 * What undoing an import costs: the slowest write meanwhile, the place that the log takes, and the time until search is
 * complete again, against the time that storing the import took.
 */
export async function measureUndo({ store, busyBotId, longTopicId }: Chats): Promise<Ratio[]> {
  const { database, dataFolder } = store
  const countMessages = (): number => database.get<{ count: number }>('SELECT count(*) AS count FROM messages')?.count ?? 0
  const messages = countMessages()
  const importId = insertRow(store, 'import_jobs', { state: 'completed', cleanup_phase: 'undoing' })
  const at = new Date().toISOString()
  const imported = { import_id: importId, created_at: at, updated_at: at }
  const storing = await timed(async () => database.transaction(() => {
    const topic = insertRow(store, 'conversations', { ...imported, kind: 'dm', bot_id: busyBotId })
    for (let number = 0; number < importedMessages; number++) {
      insertRow(store, 'messages', { ...imported, conversation_id: topic, role: 'user', content: `imported ${number}`, status: 'done' })
    }
  }))

  // Empties the log that storing the import has filled, so that the size measured below comes from
  // the undoing and the writes beside it.
  database.get('PRAGMA wal_checkpoint(TRUNCATE)')
  const file = databaseFile(dataFolder)
  let logBytes = 0
  const times: number[] = []
  const chat = setInterval(() => {
    // The clock starts inside the callback, so a timer that fires late adds nothing; only the time
    // within the write counts.
    const start = performance.now()
    store.messages.create({ conversationId: longTopicId, role: 'user', content: 'written meanwhile', status: 'done' })
    times.push(performance.now() - start)
    logBytes = Math.max(logBytes, statSync(`${file}-wal`).size)
  }, pauseMs)
  const thread = openCleanupThread(file)
  // Stands in for the removal of sessions, whose cost thereby stays out of the measured time.
  const nothing = async (): Promise<void> => {}
  const undoing = await timed(() => removeImport(store, thread, importId, { removeSessions: nothing }, new AbortController().signal))
  clearInterval(chat)
  await thread[Symbol.asyncDispose]()

  // The imported messages must be gone and the timed ones still there: 20,000 before and 300
  // written meanwhile must give 20,300.
  if (countMessages() !== messages + times.length) throw new Error('Messages were lost while an import was undone')
  // A document with text but no row in the index's size table is not indexed. Empty bodies are
  // left out.
  const unsearchable = "SELECT 1 FROM chat_search_documents WHERE body <> '' AND id NOT IN (SELECT id FROM chat_search_fts_docsize)"
  if (database.get(unsearchable)) throw new Error('Messages can no longer be found after an import was undone')
  return [
    { name: `The slowest write while an import is undone / ${limitMs} ms`, ours: Math.max(...times), base: limitMs, aim: 1 },
    { name: 'The log meanwhile / the database', ours: logBytes, base: statSync(file).size, aim: 0.5 },
    { name: 'Undoing an import until search is complete / storing it', ours: undoing, base: storing, aim: 10 },
  ]
}
