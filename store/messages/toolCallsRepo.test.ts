/*
 * Checks how tool calls are stored, updated, paged and recovered, and what the log of run events
 * says about them. Every test starts with one run and an empty streaming message to which the
 * calls belong. Many tests compare two views: the record, which later updates may still change,
 * and the events, which keep what was known when they were written.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'

let store: Store
let runId: string
let messageId: string
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  const conversationId = store.topics.create({ botId }).id
  runId = createRun(store, { botId, conversationId }).id
  messageId = store.messages.create({ conversationId, role: 'assistant', content: '', status: 'streaming', runId }).id
})

/**
 * All calls made here share the model's id 'call-1', so tests tell them apart by the id of the
 * record.
 */
const call = (tool = 'run_command') => store.toolCalls.create({ messageId, toolCallId: 'call-1', tool, summary: 'ls' })
const results = () => store.runEvents.after(0, 500, 'tool.result').map(({ payload }) => payload)

test('a call is recorded from its start to its one outcome', () => {
  const { id } = call()
  expect(store.runEvents.after(0, 500, 'tool.called')).toMatchObject([{ runId, payload: { toolCallRecordId: id, status: 'running' } }])
  const finishedAt = new Date().toISOString()
  const codeAnalysis = { engine: 'tree-sitter', approximate: true } as const
  store.toolCalls.update(id, { status: 'done', exitCode: 0, durationMs: 1, finishedAt, codeAnalysis, performance: { durationMs: 12 } })
  // A second 'done' changes the record but adds no event: the one result keeps the summary 'ls',
  // and its duration is the 12 from `performance`, not the 1 beside it.
  store.toolCalls.update(id, { status: 'done', summary: 'listed' })
  expect(results()).toEqual([
    { toolCallRecordId: id, toolCallId: 'call-1', tool: 'run_command', status: 'done', exitCode: 0, durationMs: 12, codeAnalysis, summary: 'ls' },
  ])
  expect(store.messages.get(messageId)?.tools).toMatchObject([{ id, status: 'done', exitCode: 0, summary: 'listed', codeAnalysis }])
  expect(store.toolCalls.update(id, { denialReason: 'not_allowed' })).toMatchObject({ denialReason: 'not_allowed', exitCode: 0 })
  // The reason has to be one of the accepted values; free text such as a path throws.
  expect(() => store.toolCalls.update(id, { denialReason: '/secret/path' })).toThrow()
})

test('the log tells which call of the model is open', () => {
  const conversationId = store.runs.get(runId)?.conversationId ?? ''
  const pending = (id = 'call-1') => store.runEvents.pendingToolCall(runId, conversationId, id)?.tool
  const first = call()
  expect([pending(), pending('call-2')]).toEqual(['run_command', undefined])
  store.toolCalls.update(first.id, { status: 'done' })
  expect(pending()).toBeUndefined()
  // Uses the same id of the model again, so the finished first call must not hide the open second
  // one.
  call('read_file')
  expect(pending()).toBe('read_file')
})

test('a long result goes to a file, and its event keeps the beginning', () => {
  // In UTF-8 the é takes bytes 8192 and 8193. A cut after 8192 bytes splits it, and the half that
  // is left reads as U+FFFD.
  const summary = `${'x'.repeat(8191)}é and more`
  store.toolCalls.update(call().id, { status: 'done', summary })
  const [payload] = results() as { summary: string; result: { path: string; bytes: number } }[]
  expect(payload?.summary).toBe(`${'x'.repeat(8191)}\uFFFD`)
  // The size is that of the whole text in bytes, 8191 + 2 + 9 = 8202, and not that of the
  // shortened summary.
  expect(payload?.result.bytes).toBe(Buffer.byteLength(summary))
  expect(readFileSync(join(store.dataFolder, payload?.result.path ?? ''), 'utf8')).toBe(summary)
})

test('the card that gated a call shows with it', () => {
  const { id } = call()
  const at = new Date().toISOString()
  const explanation = [{ axis: 'grant', code: 'granted', effect: 'allow' }]
  const request = JSON.stringify({ explanation, superseded: true })
  const approvalId = insertRow(store, 'approvals', { bot_id: 'b', status: 'expired', request, created_at: at, expires_at: at })
  // Ties the call to the card; the mark set through the card's id below reaches the call by this
  // link.
  store.database.run('UPDATE tool_calls SET approval_id = ? WHERE id = ?', approvalId, id)
  // SQLite hands out the JSON true as 1 and the explanation as JSON text; both come back in their
  // original form.
  expect(store.toolCalls.get(id)?.approval).toEqual({ status: 'expired', remembered: false, risk: 'normal', explanation, superseded: true })
  store.toolCalls.markYoloApproval(approvalId, 'danger')
  expect(store.toolCalls.get(id)?.yolo).toEqual({ risk: 'danger' })
})

test('a mark of danger is never lowered, and an unreadable analysis is none', () => {
  const { id } = call()
  store.toolCalls.markYolo(id, 'normal')
  store.toolCalls.markYolo(id, 'danger')
  store.toolCalls.markYolo(id, 'normal')
  // Written past the repository to get text that isn't JSON. The rest of the record must still be
  // readable.
  store.database.run("UPDATE tool_calls SET code_analysis = 'not json' WHERE id = ?", id)
  expect(store.toolCalls.get(id)).toMatchObject({ yolo: { risk: 'danger' } })
  expect(store.toolCalls.get(id)?.codeAnalysis).toBeUndefined()
})

test('start-up ends open calls, but not those of a run that waits unattended', () => {
  const { id } = call()
  store.runs.start(runId)
  store.runs.reply(runId, messageId)
  // While this row exists, recovery has to leave the run's open call alone.
  store.database.run('INSERT INTO parked_unattended_runs (run_id) VALUES (?)', runId)
  store.toolCalls.recover()
  expect(store.toolCalls.get(id)?.status).toBe('running')
  store.database.run('DELETE FROM parked_unattended_runs')
  store.toolCalls.recover()
  // The second pass must find nothing left to end, as the check below expects exactly one result
  // event.
  store.toolCalls.recover()
  expect(store.toolCalls.get(id)?.status).toBe('aborted')
  // When the call really ended is unknown after a restart, so the event has no duration and says
  // why.
  expect(results()).toMatchObject([{ status: 'aborted', timingUnavailable: 'restart', durationMs: null }])
})

test('pages and counts of a run\'s calls', () => {
  // The three can be created within the same millisecond, so the test compares sorted ids and
  // takes the order for paging from the list itself.
  const ids = [call(), call(), call('read_file')].map(({ id }) => id)
  const newest = store.toolCalls.list(messageId)
  expect(newest.map(({ id }) => id).toSorted()).toEqual(ids.toSorted())
  expect(store.toolCalls.list(messageId, { before: newest[0]?.id, limit: 1 })).toEqual([newest[1]])
  // The limit of 1 cuts the calls but not the total, which counts both calls of `run_command` and
  // leaves out `read_file`.
  const recent = store.toolCalls.recentForRun(runId, 'run_command', 1)
  expect([recent.calls.map(({ id }) => id), recent.total]).toEqual([[ids[1]], 2])
  store.toolCalls.update(ids[0] ?? '', { logPath: 'a.log' })
  // Calls without a path don't matter as long as the others agree; a second, different path makes
  // the question unanswerable and throws.
  expect(store.toolCalls.getLogPath(runId)).toBe('a.log')
  store.toolCalls.update(ids[1] ?? '', { logPath: 'b.log' })
  expect(() => store.toolCalls.getLogPath(runId)).toThrow('Conflicting run log paths')
})
