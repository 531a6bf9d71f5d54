/*
 * Runs the store's background cleaning and its recovery after a restart against a test store with
 * leftovers put in by hand. Each test first builds the unfinished state, then lets the work run to
 * its end and compares what remains in the database and the data folder.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { createBot, createRun, createTestStore, insertRow } from './testStore.ts'
import { upkeep } from './upkeep.ts'

/**
 * The controller isn't kept, so this signal never aborts and the backfill runs to its end.
 */
const { signal } = new AbortController()
const at = '2026-01-01T00:00:00.000Z'

test('upkeep deletes the results of undone writes, forgets old entries and completes the search index', (context) => {
  const store = createTestStore(context)
  const botId = createBot(store).id
  const conversationId = store.topics.create({ botId }).id
  const addResult = (): void => {
    const run = createRun(store, { botId, conversationId })
    // The text has 5 × 2,000 = 10,000 characters; its file in `run-events` is what the test
    // watches.
    const payload = store.runEvents.toolResultPayload('long '.repeat(2_000))
    store.runEvents.append({ runId: run.id, conversationId, kind: 'tool.result', payload })
  }
  addResult()
  const kept = readdirSync(join(store.dataFolder, 'run-events'))
  // The failing transaction takes back the rows of the second result, but a file on the disk isn't
  // part of the transaction and stays behind for upkeep to find.
  expect(() => store.database.transaction(() => [addResult(), JSON.parse('')])).toThrow()
  for (let number = 0; number < 200; number++) insertRow(store, 'audit_log', { at: '2020-01-01T00:00:00.000Z', bot_id: botId, kind: 'x' })
  store.messages.create({ conversationId, role: 'user', content: 'text', status: 'done' })
  // Without bodies, the documents have to be filled in again by the backfill.
  store.database.run('UPDATE chat_search_documents SET body = NULL')

  // The generator works only while it is being iterated, so the empty loop drives it through all
  // its steps.
  for (const _ of upkeep(store, signal));
  expect(readdirSync(join(store.dataFolder, 'run-events'))).toEqual(kept)
  expect(store.database.all('SELECT 1 FROM audit_log UNION ALL SELECT 1 FROM chat_search_documents WHERE body IS NULL')).toEqual([])
})

test('recovery settles what hangs on runs after them, and closes their logs last', (context) => {
  const store = createTestStore(context)
  const botId = createBot(store).id
  const conversationId = store.topics.create({ botId }).id
  const run = createRun(store, { botId, conversationId })
  store.runs.start(run.id)
  insertRow(store, 'memory_dream_runs', { day: '1', started_at: at, status: 'running' })
  const groupId = insertRow(store, 'groups', { name: 'Team', coordinator_bot_id: botId, created_at: at, updated_at: at })
  // Its keys and values fill the column list and the first five placeholders, so both follow the
  // same order.
  const workspace = { task_id: 't', source_conversation_id: conversationId, group_id: groupId, bot_id: botId, worktree_id: 'w' }
  store.database.run(
    `INSERT INTO group_member_workspaces (${Object.keys(workspace).join(', ')}, integration_path, workspace_revision, state, updated_at)
    VALUES (?, ?, ?, ?, ?, '/', 1, 'preparing', ?)`,
    ...Object.values(workspace),
    at,
  )
  store.recover()
  expect(store.runs.get(run.id)?.status).toBe('aborted')
  // UNION ALL keeps both rows; a plain UNION would merge the two equal statuses into one.
  expect(store.database.all('SELECT status FROM memory_dream_runs UNION ALL SELECT state FROM group_member_workspaces')).toEqual([
    { status: 'interrupted' },
    { status: 'interrupted' },
  ])
  expect(store.runEvents.publicPage(run.id, 0).events.at(-1)?.kind).toBe('run.sealed')
})
