/*
 * Checks what `store.runReceipts` reads back about a run, from its fingerprint and audit entries
 * to its tools, evidence, child tasks, memories and reply facts. `beforeEach` sets up a store with
 * one finished run in one conversation, and small helpers write records that hang on that run. The
 * helpers read the shared `store`, `scope` and `runId`, so they work only once the hook has run.
 * The tests compare with exact values and counts, so a record added to the hook could shift them.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow, type Row } from '../testStore.ts'

let store: Store
let scope: { botId: string; conversationId: string }
let runId: string
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  scope = { botId, conversationId: store.topics.create({ botId }).id }
  runId = createRun(store, scope).id
  // The run has to be over before a test starts: the first test expects its fingerprint to begin
  // with `done`.
  store.runs.finish(runId, 'done', 'stop')
})

const at = new Date().toISOString()
/**
 * The default for `run` is evaluated at each call, so it is the run that the hook made for the
 * present test.
 */
const reply = (usage: Message['usage'] = null, run = runId): string =>
  store.messages.create({ ...scope, role: 'assistant', content: 'Done', status: 'done', runId: run, usage }).id
const call = (fields: Row = {}): string => {
  // A reply is created only when the caller names no message. Calls that should hang on the same
  // reply must therefore pass its id.
  const message_id = fields.message_id ?? reply()
  return insertRow(store, 'tool_calls', { tool_call_id: 'c', tool: 'read', summary: '', status: 'done', created_at: at, ...fields, message_id })
}
const log = (kind: string, detail: string, time = at): string =>
  insertRow(store, 'audit_log', { at: time, bot_id: scope.botId, run_id: runId, kind, detail })
const claim = (run = runId) => {
  const evidence = { ...scope, id: crypto.randomUUID(), rootRunId: runId, runId: run, createdAt: at }
  // The run also serves as the source id, so claims for two different runs come from two sources.
  return store.deliveryEvidence.create({ ...evidence, kind: 'unverified', label: 'a', source: 'agent' }, run)
}
/** A child task of the run with one attempt. */
const childTask = (attempt: string, parent = runId): string => {
  const task = { bot_id: scope.botId, root_run_id: runId, parent_run_id: parent, status: 'done', created_at: at, updated_at: at }
  const id = insertRow(store, 'task_instances', task)
  // The values go in by position: first the task, then the run that attempted it. The task row
  // comes first because its id is needed here.
  store.database.run('INSERT INTO task_attempts VALUES (?, ?)', id, attempt)
  return id
}

// The string has twelve fields parted by `|`, and the changes below are listed in the order of
// those fields. A tool call and its code analysis share the third, which goes from `0::0` to
// `1:<time>:1`.
test('the fingerprint changes with each record that the receipt is made of', () => {
  const fingerprint = () => store.runReceipts.fingerprint(runId, runId)
  expect(fingerprint()).toBe('done|0|0::0|0|0:|0:||0|0:||0:|0')
  expect(store.runReceipts.fingerprint(crypto.randomUUID(), runId)).toBeUndefined()

  const { botId, conversationId } = scope
  const checkpoint = { bot_id: botId, run_id: runId, scope_key: 's', root: '/', identity_json: '{}', state: 'ready', version: 1, created_at: at }
  const execution = { botId, runId, rootRunId: runId, attemptId: 'a', toolCallId: 'c', tool: 't', effectClass: 'external', ordinal: 1 } as const
  const digest = 'a'.repeat(64)
  // The changes pile up in one store, so their order matters. The update of `code_analysis` names
  // no row and needs the call made just before it.
  const changes = [
    () => log('policy.denied', '{}'),
    () => call({ finished_at: at }),
    () => store.database.run(`UPDATE tool_calls SET code_analysis = '{"engine":"tree-sitter","approximate":true}'`),
    () => insertRow(store, 'run_file_changes', { run_id: runId, bot_id: botId, root: '/', path: 'a', kind: 'add', created_at: at }),
    () => {
      // The restore operation refers to the checkpoint by id, so the checkpoint is inserted first.
      const checkpoint_id = insertRow(store, 'file_checkpoints', checkpoint)
      insertRow(store, 'file_restore_operations', { checkpoint_id, state: 'done', recovery_path: '', created_at: at, updated_at: at })
    },
    () => insertRow(store, 'approvals', { bot_id: botId, run_id: runId, created_at: at, expires_at: at }),
    () => store.database.run('INSERT INTO execution_budgets VALUES (?, ?, ?)', runId, '{}', at),
    () => claim(),
    () => childTask(crypto.randomUUID()),
    () => store.database.run('INSERT INTO execution_todo (conversation_id, bot_id, version) VALUES (?, ?, 4)', conversationId, botId),
    () => store.toolJournal.create({ ...execution, argsDigest: digest, idempotencyKey: digest }),
    () => createRun(store, scope),
  ]
  const seen = new Set([fingerprint()])
  for (const change of changes) {
    change()
    seen.add(fingerprint())
  }
  // Twelve changes and the starting value make 13 different strings. A change that left the
  // fingerprint as it was, or brought back an earlier one, would make the set smaller.
  expect(seen.size).toBe(changes.length + 1)
  expect(fingerprint()).toMatch(/^done\|1\|1:[^|]+:1\|1\|1:[^|]+\|1:\|[^|]+\|1\|1:[^|]+\|4\|1:[^|]+\|1$/)
})

test('of the activity only readable entries of the receipt\'s kinds count, the oldest 5,000', () => {
  // Logged first but dated a day later than the next entry, so the expected order shows that time
  // decides and not insertion.
  log('file.written', '{"path":"b"}', '2026-01-02')
  log('file.read', '{"path":"a"}', '2026-01-01')
  log('file.read', '{"unheard":"of"}')
  log('grant.created', '{}')
  const written = { kind: 'file.written', detail: { path: 'b' } }
  expect(store.runReceipts.audit(runId)).toEqual({ rows: [{ kind: 'file.read', detail: { path: 'a' } }, written], truncated: false })
  const fill = (count: number) =>
    store.database.run(
      `WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
      INSERT INTO audit_log (id, at, bot_id, run_id, kind) SELECT 'x' || hex(randomblob(8)), ?, '', ?, 'exec.finished' FROM n`,
      count,
      at,
      runId,
    )
  // The unreadable `file.read` still takes one of the 5,000 places, while `grant.created` takes
  // none: 2 + 1 + 4,997 = 5,000 entries, of which 4,999 can be read and nothing is cut off.
  fill(4997)
  const full = store.runReceipts.audit(runId)
  expect([full.rows.length, full.truncated]).toEqual([4999, false])
  // Entry 5,001 is over the limit, so the rows stay as they were and only `truncated` changes.
  fill(1)
  expect(store.runReceipts.audit(runId)).toEqual({ ...full, truncated: true })
})

test('tool calls are counted by tool, outcome and analysis', () => {
  const code_analysis = '{"engine":"tree-sitter","approximate":true}'
  const message_id = reply()
  // Five calls make four groups. The first two fall together, as `yolo_risk` doesn't split a group
  // but is counted within it: `count` 2, `yolo` 1. The analysis, the status and the tool each set
  // a call apart.
  const calls: Row[] = [{}, { yolo_risk: 'normal' }, { code_analysis }, { status: 'error' }, { tool: 'todo_update' }]
  for (const fields of calls) call({ message_id, ...fields })
  const counted = store.runReceipts.tools(runId)
  expect(counted).toHaveLength(4)
  expect(counted).toEqual(expect.arrayContaining([
    { tool: 'read', status: 'done', yolo: 1, count: 2 },
    { tool: 'read', status: 'done', yolo: 0, count: 1, codeAnalysis: { engine: 'tree-sitter', approximate: true } },
  ]))
  expect([store.runReceipts.updatedPlan(runId), store.runReceipts.updatedPlan(createRun(store, scope).id)]).toEqual([true, false])
})

test('a root run answers for what came of it, another run only for itself', () => {
  const other = crypto.randomUUID()
  for (const run of [runId, other]) claim(run)
  // Both claims have `runId` as their root, so asking for the root finds 2, and asking for `other`
  // finds just its own.
  expect([runId, other].map((run) => store.runReceipts.evidence(runId, run).length)).toEqual([2, 1])

  expect(store.runReceipts.sharesBudget(runId, runId, 'continue:')).toBe(false)
  // A run that isn't the root shares the budget by that alone. The root does so only once a run
  // with it as parent has a trigger key that starts with the given prefix.
  expect(store.runReceipts.sharesBudget(runId, other, 'continue:')).toBe(true)
  createRun(store, { ...scope, parentRunId: runId, triggerKey: 'continue:1' })
  expect(store.runReceipts.sharesBudget(runId, runId, 'continue:')).toBe(true)
  expect(store.runReceipts.sharesBudget(runId, runId, 'other:')).toBe(false)
})

test('child tasks tell their outcomes and the models that they ran on', () => {
  const attempt = (runModel: Message['usage']): string => {
    const { id } = createRun(store, scope)
    const answer = reply({ runModel }, id)
    store.database.run('UPDATE runs SET message_id = ? WHERE id = ?', answer, id)
    return id
  }
  const cheap = { provider: 'p'.repeat(120), id: 'small' }
  // Four attempts give one model: the two equal ones merge, a provider that isn't a string is
  // dropped, and a reply without usage names none. The provider's 120 characters are cut to 100.
  const attempts = [attempt(cheap), attempt(cheap), attempt({ provider: 1, id: 'x' }), attempt(null)]
  for (const run of attempts) childTask(run)
  // This task has the same root but another parent, so neither its outcome nor its model may show
  // up below.
  childTask(attempt({ provider: 'p', id: 'of another' }), crypto.randomUUID())
  expect(store.runReceipts.childTasks(runId, runId)).toEqual([{ status: 'done', count: 4 }])
  expect(store.runReceipts.childModels(runId, runId, 4)).toEqual([{ provider: 'p'.repeat(100), id: 'small' }])
  expect([store.runReceipts.isSubtask(attempts[0] ?? ''), store.runReceipts.isSubtask(runId)]).toEqual([true, false])
})

test('a deleted memory is gone from the receipt at once, and names are always the present ones', () => {
  const memory = { scope: 'bot', owner_id: scope.botId, bot_id: scope.botId, text: 'Likes tea', created_at: at, updated_at: at }
  const kept = insertRow(store, 'scoped_memories', memory)
  const deleted = insertRow(store, 'scoped_memories', memory)
  // Entries that aren't ids are skipped before counting, so `total` is 2 here, and it stays 2 when
  // the limit lets only one item through.
  const messageId = reply({ memoryIds: [deleted, 'not an id', 7, kept] })
  const used = (limit: number) => store.runReceipts.usedMemories(messageId, limit)
  expect(used(1)).toEqual({ total: 2, items: [{ id: deleted, scope: 'bot', text: 'Likes tea' }] })
  store.database.run('DELETE FROM scoped_memories WHERE id = ?', deleted)
  // The deleted memory keeps its place and id, but its scope and text become null.
  expect(used(5).items).toEqual([{ id: deleted, scope: null, text: null }, { id: kept, scope: 'bot', text: 'Likes tea' }])

  const ids = Array.from({ length: 51 }, () => insertRow(store, 'connectors', { name: 'Mail' }))
  // Neither the malformed `x` nor the repeated first id uses up one of the 50 places; otherwise
  // the 50th connector would be missing from the result. The 51st is left out.
  const names = store.runReceipts.connectorNames(['x', ids[0] ?? '', ...ids, crypto.randomUUID()])
  expect(names).toEqual(new Map(ids.slice(0, 50).map((id) => [id, 'Mail'])))
})

test('each fact of a reply stands for itself', () => {
  const stall = { reason: 'no_progress', index: 2, title: 'Write' } as const
  const without = { model: null, planAtEnd: null, delivery: null, groupExecution: null, executionStall: null, outputContinuations: null }
  const none = { ...without, projectNotesChanged: false }
  const facts = (usage: Message['usage']) => store.runReceipts.replyFacts(reply(usage))
  const kept = { planAtEnd: { open: 1, total: 2 }, outputContinuations: 3, projectNotesChanged: true }
  expect(facts({ ...kept, runModel: { provider: 'p', id: 'm', more: 1 }, executionPause: { reason: 'blocked', stall } }))
    .toEqual({ ...none, ...kept, model: { provider: 'p', id: 'm' }, executionStall: stall })
  // One bad value doesn't spoil the rest: each is read as null by itself. A count of 0, 11 or 2.5
  // is refused where 3 was kept, and so is a plan with -1 open steps.
  for (const outputContinuations of [0, 11, 2.5]) expect(facts({ outputContinuations, planAtEnd: { open: -1, total: 2 } })).toEqual(none)
  // A message that doesn't exist gives the same empty facts as a reply without usage, not an
  // error.
  expect([facts(null), store.runReceipts.replyFacts('missing')]).toEqual([none, none])
})
