/*
 * Runs deletions of topics and groups against a store and checks both the rows that remain and the
 * files on disk. A fresh store and Bot are made before each test and kept in module variables,
 * which the helpers read. Paths of files to delete wait in `removed_files`, so several tests call
 * `deleteNext` until it gives nothing more before they look at the disk. The last test instead
 * opens a database file of its own, to see what an update does to old rows.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { beforeEach, expect, onTestFinished, test } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'

import { Database } from '../base/database.ts'
import { migrations } from '../migrations/index.ts'
import { migrate } from '../migrations/migrate.ts'
import { databaseFile } from '../base/databaseFile.ts'
import { openStore, type Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore, insertRow } from '../testStore.ts'

const at = '2026-01-01T00:00:00.000Z'
let store: Store
let bot: Bot
beforeEach((test) => {
  store = createTestStore(test)
  bot = createBot(store)
})

/** A run in the topic with a tool result that is too long for the event log; gives the file that holds it. */
function addLongResult(conversationId: string): string {
  const run = createRun(store, { botId: bot.id, conversationId })
  const payload = store.runEvents.toolResultPayload('long '.repeat(2_000))
  store.runEvents.append({ runId: run.id, conversationId, kind: 'tool.result', payload })
  // Without a path in the payload this would give the data folder itself, which exists, so a test
  // that expects the file to be gone would fail rather than pass by mistake.
  return join(store.dataFolder, payload.result?.path ?? '')
}

/** A child task that was started in the topic and works in one of its own. */
function addChildTask(source_conversation_id: string): { taskId: string; ownTopicId: string } {
  const task = { bot_id: bot.id, source_conversation_id, root_run_id: 'r', parent_run_id: 'r', status: 'done', created_at: at, updated_at: at }
  const taskId = insertRow(store, 'task_instances', task)
  // Task and topic name each other, so the task is inserted first without its topic and gets it by
  // the update below, once the topic has an id.
  const ownTopicId = insertRow(store, 'conversations', { kind: 'dm', bot_id: bot.id, internal_task_id: taskId, created_at: at, updated_at: at })
  store.database.run('UPDATE task_instances SET conversation_id = ? WHERE id = ?', ownTopicId, taskId)
  return { taskId, ownTopicId }
}

const addApproval = (conversation_id: string): string =>
  insertRow(store, 'approvals', { bot_id: bot.id, conversation_id, status: 'allowed', created_at: at, expires_at: at })

/**
 * The values go in by position, so they must follow the column order of `send_drafts`. The
 * database is a parameter because one test fills a file other than that of `store`.
 */
const addDraft = (database: Database, approvalId: string): number =>
  database.run("INSERT INTO send_drafts VALUES (?, 'c', 'user', 't', '', 0, 'pending', '{}', 0, 0, NULL)", approvalId)

test('a deleted topic takes everything with it that was asked, found and done there, and nothing of others', () => {
  const [topic, other] = [store.topics.create({ botId: bot.id }).id, store.topics.create({ botId: bot.id }).id]
  const { ownTopicId } = addChildTask(topic)
  // This task was started in the child task's own topic, so the deletion has to follow more than
  // one level down.
  addChildTask(ownTopicId)
  const files = [topic, ownTopicId, other].map(addLongResult)
  for (const id of [topic, other]) {
    addDraft(store.database, addApproval(id))
    const finding = { run_id: 'r', bot_id: bot.id, root: '/', path: 'a', severity: 'bug', message: 'x', created_at: at }
    insertRow(store, 'review_findings', { ...finding, conversation_id: id })
  }

  expect(store.topics.remove(topic)).toBe(true)
  // The call in the condition does the work and the body is empty; the loop ends when nothing is
  // left to delete.
  while (store.removedFiles.deleteNext());
  expect(store.database.all<{ id: string }>('SELECT id FROM conversations').map(({ id }) => id)).toEqual([other])
  // Approval, draft and finding were made once for each of the two topics, so one of each stays
  // with `other`. Both tasks hang below the deleted topic, which leaves none.
  for (const [table, count] of Object.entries({ approvals: 1, send_drafts: 1, review_findings: 1, task_instances: 0, removed_files: 0 })) {
    expect(store.database.all(`SELECT 1 FROM ${table}`), table).toHaveLength(count)
  }
  expect(files.map((file) => existsSync(file))).toEqual([false, false, true])
})

test('what a Bot remembers of a topic goes with the last run that wrote it', () => {
  const topic = store.topics.create({ botId: bot.id }).id
  const runs = ['one', 'two'].map(() => createRun(store, { botId: bot.id, conversationId: topic }).id)
  // The path is relative to the data folder, and `runs.session` gets it in that form; the disk
  // checks join it to the folder first.
  const session = join('vesk', 'sessions', topic, `${bot.id}.jsonl`)
  const pictures = join(store.dataFolder, `${session}.pictures`)
  mkdirSync(pictures, { recursive: true })
  for (const file of [join(store.dataFolder, session), join(pictures, 'a.png')]) writeFileSync(file, 'x')
  for (const id of runs) {
    store.runs.start(id)
    store.runs.session(id, session)
  }
  const left = () => {
    while (store.removedFiles.deleteNext());
    return [join(store.dataFolder, session), pictures].map((file) => existsSync(file))
  }
  // The second run still names the session file, so it and its pictures must outlive the first
  // run. They go only when the topic takes the second run with it.
  store.database.run('DELETE FROM runs WHERE id = ?', runs[0] ?? '')
  expect(left()).toEqual([true, true])
  store.topics.remove(topic)
  expect(left()).toEqual([false, false])
})

test('a group goes with what its members\' child tasks did, but not while an approval of a topic waits', () => {
  const { groupId, topicId } = createGroup(store, [bot])
  const { ownTopicId } = addChildTask(topicId)
  const file = addLongResult(ownTopicId)
  const approval = addApproval(topicId)
  // No condition is needed, as the approval added above is the only one in this store.
  store.database.run("UPDATE approvals SET status = 'pending'")
  expect(() => store.groups.remove(groupId)).toThrow('Cancel pending approvals before deletion')
  store.database.run("UPDATE approvals SET status = 'denied' WHERE id = ?", approval)
  store.groups.remove(groupId)
  // The topic of the child task is gone too, not only those that carry the group's id.
  expect(store.database.all('SELECT 1 FROM conversations')).toEqual([])
  expect(existsSync(file)).toBe(false)
})

test('files that a cut-off deletion left are deleted later, and none outside the data folder', () => {
  const topic = store.topics.create({ botId: bot.id }).id
  const file = addLongResult(topic)
  // Plain SQL bypasses `topics.remove`, so the rows go while the file stays on disk, as after a
  // deletion that was cut off halfway.
  store.database.run('DELETE FROM conversations')
  // Both paths lead out of the data folder. Their rows must still leave the queue, or the loop
  // below would never come to an end.
  store.database.run("INSERT INTO removed_files (path) VALUES ('../..'), ('../outside.txt')")
  expect(existsSync(file)).toBe(true)
  while (store.removedFiles.deleteNext());
  expect([existsSync(file), store.database.all('SELECT 1 FROM removed_files')]).toEqual([false, []])
})

test('an update removes what earlier deletions have left', () => {
  const folder = mkdtempSync(join(tmpdir(), 'store-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = databaseFile(folder)
  const old = new Database(file)
  // Only migrations numbered below 100 run, which gives the file an older schema for `openStore`
  // to update.
  migrate(old, file, migrations.filter(({ number }) => number < 100))
  // The approval names a topic that has no row, and the draft below hangs on that approval; both
  // are expected to be gone after the update.
  old.run('INSERT INTO approvals (id, bot_id, conversation_id, created_at, expires_at) VALUES (?, ?, ?, ?, ?)', 'a', 'b', 'gone', at, at)
  addDraft(old, 'a')
  old.close()
  const updated = openStore(folder, (text) => text)
  const left = updated.database.all('SELECT id FROM approvals UNION SELECT approval_id FROM send_drafts')
  // Closed before the check, so that a failing expectation doesn't leave the database open when
  // the folder is removed.
  updated.close()
  expect(left).toEqual([])
})
