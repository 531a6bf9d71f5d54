/*
 * Puts a store under steady load by going through whole life cycles: runs answered with a tool
 * call and a sent draft, a topic made and removed, an import undone while the search index is
 * rebuilt. The bot and its direct topic are set up once and shared by the steps. Since the folder
 * may hold what an earlier process left half done, the import step also finishes cleanups and
 * rebuilds that it finds there.
 */
import { writeSync } from 'node:fs'

import { ImportReclamation } from '../imports/importReclamation.ts'
import { ChatSearchIndex } from '../search/chatSearchIndex.ts'
import { openStore, type Store } from '../store.ts'
import { createRun, insertRow } from '../testStore.ts'

// Started by the test beside it: writes without a pause until it is killed, and names each run that it has finished.

const store = openStore(process.argv[2] ?? '', (text) => text)
store.recover()
const searchIndex = new ChatSearchIndex(store.database)
const reclamation = new ImportReclamation(store.database)
const botId = store.bots.ensureMainBot().id
const topicId = store.topics.ensureDm(botId).id

/**
 * Goes through the steps one by one, outside a common transaction, so a kill can fall between any
 * two of them.
 */
function answer({ messages, runs, runEvents, toolCalls }: Store): void {
  const { id: userMessageId } = messages.create({ conversationId: topicId, role: 'user', content: 'What is the tide? 潮汐', status: 'done' })
  const { id: runId } = createRun(store, { botId, conversationId: topicId, userMessageId })
  runs.start(runId)
  const reply = messages.create({ conversationId: topicId, role: 'assistant', content: '', status: 'streaming', runId })
  runs.reply(runId, reply.id)
  const call = toolCalls.create({ messageId: reply.id, toolCallId: 'call', tool: 'read', summary: 'tides.txt' })
  messages.update(reply.id, { content: 'The tide' })
  toolCalls.update(call.id, { status: 'done', summary: 'read '.repeat(2_000) })
  post(store, runId)
  messages.update(reply.id, { content: 'The tide is high. 潮水很高', status: 'done' })
  runs.finish(runId, 'done', 'stop')
  runEvents.sealTerminal(runId)
  // Comes last, since the test expects each printed run to be stored as done. `writeSync` hands
  // the line over before the next write to the store begins.
  writeSync(1, `${runId}\n`)
}

/** Sends something out in the person's name: asked, agreed to, on its way, sent. */
function post({ drafts }: Store, runId: string): void {
  const at = new Date().toISOString()
  const digest = '0'.repeat(64)
  const draft = {
    identity: 'user', target: '#tides', connectorId: botId, tool: 'post', revision: 1, catalogVersion: 0,
    contentDigest: digest, contentLength: 4, editable: true, canRememberTarget: false,
  } as const
  const scope = { bot_id: botId, conversation_id: topicId, run_id: runId }
  const id = insertRow(store, 'approvals', { ...scope, request: JSON.stringify({ draft }), created_at: at, expires_at: at })
  drafts.create(id, draft, { args: {}, content: 'high', contentField: null, snapshotDigest: digest, definitionDigest: digest, targetDigest: digest })
  drafts.claim(id, 'send', 'high', digest, false)
  drafts.beginDispatch(id)
  drafts.finish(id, 'sent')
}

/** Imports a topic, undoes that again, and has the search index built anew on the way. */
function importAndUndo({ database }: Store): void {
  const at = new Date().toISOString()
  // One transaction for the job, its topic and the 50 messages, so a kill leaves all of them or
  // none.
  database.transaction(() => {
    const job = insertRow(store, 'import_jobs', { state: 'completed' })
    const imported = { import_id: job, created_at: at, updated_at: at }
    const topic = insertRow(store, 'conversations', { ...imported, kind: 'dm', bot_id: botId })
    for (let number = 0; number < 50; number++) {
      insertRow(store, 'messages', { ...imported, conversation_id: topic, role: 'user', content: `imported ${number}`, status: 'done' })
    }
  })
  // Also catches a job that an earlier process had imported but not yet marked when it was killed.
  database.run("UPDATE import_jobs SET cleanup_phase = 'undoing' WHERE state = 'completed'")
  // A rebuild that was cut off may still be under way; it is then continued instead of started
  // again.
  if (!searchIndex.rebuilding()) database.transaction(() => searchIndex.startRebuild())
  // Those that an earlier kill cut off are among them.
  for (const { id } of database.all<{ id: string }>('SELECT id FROM import_jobs WHERE cleanup_phase IS NOT NULL')) {
    // Each `run` does a part of the work, and the loop goes on until the result says `finish` or
    // is of another kind.
    for (let finished = false; !finished; ) {
      const result = reclamation.run({ kind: 'import', id })
      finished = result.kind !== 'import' || result.finish
    }
    // The phase is cleared only now, so a job killed midway is still found by the SELECT above
    // next time.
    database.run("UPDATE import_jobs SET state = 'undone', cleanup_phase = NULL WHERE id = ?", id)
  }
  // Brings the rebuild to its end. The test compares texts with the index only while
  // `chat_search_rebuild` is empty, so an endless rebuild would keep that check idle.
  while (searchIndex.rebuilding()) reclamation.run({ kind: 'search' })
}

function replaceTopic({ topics, messages }: Store): void {
  const { id } = topics.create({ botId })
  messages.create({ conversationId: id, role: 'user', content: 'soon gone', status: 'done' })
  topics.remove(id)
}

// Has no way out but the kill. Answers come first, so the line that the test waits for doesn't
// depend on an import.
for (;;) {
  for (let turn = 0; turn < 5; turn++) answer(store)
  replaceTopic(store)
  importAndUndo(store)
}
