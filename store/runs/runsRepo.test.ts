/*
 * Checks the life of a run from queued to sealed, together with the event log, the reply and the
 * start-up work that must agree with it. The helpers build on each other: `queue` creates a run,
 * `run` also starts it, and `answer` also gives it a streaming reply. `kinds` and `outcome` then
 * read back the log and the final state, so that a test can compare both after the same call. Each
 * test works in a store of its own, which the counts and the empty results rely on.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore, insertRow } from '../testStore.ts'
import type { NewRun } from './runsRepo.ts'

let store: Store
let scope: { botId: string; conversationId: string }
beforeEach((test) => {
  store = createTestStore(test)
  const botId = createBot(store).id
  scope = { botId, conversationId: store.topics.create({ botId }).id }
})

const queue = (fields: Partial<NewRun> = {}): string => createRun(store, { ...scope, ...fields }).id
const run = (fields: Partial<NewRun> = {}): string => {
  const id = queue(fields)
  store.runs.start(id)
  return id
}
/** A running run with a reply that streams. */
const answer = (fields: Partial<NewRun> = {}, content = 'partly'): { id: string; replyId: string } => {
  const id = run(fields)
  const conversationId = fields.conversationId ?? scope.conversationId
  const reply = { conversationId, botId: scope.botId, role: 'assistant', content, status: 'streaming', runId: id } as const
  const replyId = store.messages.create(reply).id
  // Ties the message to the run from the run's side too; `runId` on the message alone doesn't do
  // that.
  store.runs.reply(id, replyId)
  return { id, replyId }
}
const kinds = (id: string): string[] => store.runEvents.publicPage(id, 0).events.map(({ kind }) => kind)
const outcome = (id: string) => {
  // A run that doesn't exist gives three undefined values instead of throwing.
  const { status, stopReason, errorCode } = store.runs.get(id) ?? {}
  return [status, stopReason, errorCode]
}

test('a run starts once, ends once, and its log tells the same', () => {
  const id = queue()
  expect([store.runs.start(id), store.runs.start(id)]).toEqual([true, false])
  store.runs.finish(id, 'done', 'stop')
  // A run that has ended keeps its first end: neither the status nor the reason changes, and no
  // second `run.finished` is logged.
  store.runs.finish(id, 'error', 'late', 'internal')
  expect(outcome(id)).toEqual(['done', 'stop', null])
  expect(kinds(id)).toEqual(['run.created', 'run.started', 'run.finished'])
  expect(store.runEvents.state(id)).toMatchObject({ created: true, started: true, terminal: { status: 'done', stopReason: 'stop' }, interrupted: false })
})

test('a reply that streams ends with its run', () => {
  const { id, replyId } = answer()
  store.runs.finish(id, 'error', 'provider', 'network')
  expect(store.messages.get(replyId)).toMatchObject({ status: 'error', errorCode: 'network', content: 'partly', usage: { stopReason: 'provider' } })
  expect(kinds(id)).toEqual(['run.created', 'run.started', 'run.finished', 'message.finalized'])

  const other = answer()
  // Without an error code from the caller, the reply of a failed run gets `internal`.
  store.runs.finish(other.id, 'error', null)
  expect(store.messages.get(other.replyId)).toMatchObject({ status: 'error', errorCode: 'internal', usage: { stopReason: null } })
})

test('a stop by the person stays told apart from the others, and the first cause counts', () => {
  const id = run()
  expect([store.runs.requestUserStop(id), store.runs.requestUserStop(id)]).toEqual([true, false])
  expect([store.runs.recordStop(id, { code: 'user_stopped' }), store.runs.recordStop(id, { code: 'shutdown' })]).toEqual([true, false])
  // The reason given here loses to the cause recorded before it, so the run ends as `user_stopped`
  // and not as `aborted`.
  store.runs.finish(id, 'aborted', 'aborted', 'aborted')
  expect(outcome(id)[1]).toBe('user_stopped')
  // A run that the person stopped isn't turned into an interrupted one, and so it isn't returned
  // either.
  expect(store.runs.markInterrupted([id])).toEqual([])
  expect(outcome(id)[1]).toBe('user_stopped')
})

test('a queued run that never reached the engine is taken back whole', () => {
  const id = queue()
  // This message was never passed to `runs.reply`, yet it has to end with the run.
  const message = store.messages.create({ conversationId: scope.conversationId, role: 'assistant', content: '', status: 'streaming', runId: id })
  expect([store.runs.abandonQueued(id, 'queue_full'), store.runs.abandonQueued(id, 'queue_full')]).toEqual([true, false])
  // One call writes the stop, the end, the reply's end and the seal, in this order; the second
  // call returned false and added nothing.
  expect(kinds(id)).toEqual(['run.created', 'run.stopped', 'run.finished', 'message.finalized', 'run.sealed'])
  expect(outcome(id)).toEqual(['aborted', 'queue_full', 'aborted'])
  expect(store.messages.get(message.id)?.status).toBe('aborted')
  expect(store.runEvents.publicPage(id, 0).settled).toBe(true)
})

test('start-up ends what a crash left open and keeps the reply\'s text', () => {
  const { id, replyId } = answer()
  const stopping = run()
  // Written straight into the row, to show that start-up also ends a run that was caught between
  // the request to stop and its end.
  store.database.run("UPDATE runs SET status = 'stopping' WHERE id = ?", stopping)
  const dropped = queue()
  const routine = run({ kind: 'routine' })
  const kept = queue()
  const resumed = queue()
  const at = new Date().toISOString()
  // The two rows differ only in `resumed_from`. Null keeps a queued run for another try, while a
  // run that itself resumed another is dropped. The workflow `{}` is enough here, because the
  // condition asks only whether the column is filled.
  for (const [runId, from] of [[kept, null], [resumed, id]] as const) {
    const sql = "INSERT INTO run_recovery (run_id, resumed_from, workflow_json, created_at, updated_at) VALUES (?, ?, '{}', ?, ?)"
    store.database.run(sql, runId, from, at, at)
  }

  // Only runs that had started are returned. Queued ones are ended as well, but with the reason
  // `restart` instead of `interrupted`, and without being reported.
  expect(store.runs.recover().map((found) => found.id)).toEqual([id, stopping])
  expect([id, stopping, dropped, resumed].map(outcome)).toEqual([
    ['aborted', 'interrupted', 'aborted'],
    ['aborted', 'interrupted', 'aborted'],
    ['aborted', 'restart', 'aborted'],
    ['aborted', 'restart', 'aborted'],
  ])
  // The routine is left running and the kept workflow queued.
  expect([routine, kept].map((runId) => store.runs.get(runId)?.status)).toEqual(['running', 'queued'])
  expect(store.messages.get(replyId)).toMatchObject({ content: 'partly', status: 'aborted', errorCode: 'aborted', usage: { stopReason: 'interrupted' } })
  // A second pass finds nothing more to report, although those two are still unfinished.
  expect(store.runs.recover()).toEqual([])
})

test('a shutdown marks the runs that it cut off', () => {
  const { id, replyId } = answer()
  store.runs.finish(id, 'aborted', 'shutdown', 'aborted')
  // The queued run is passed over, since it hasn't ended; only the one cut off by the shutdown is
  // changed and returned.
  expect(store.runs.markInterrupted([id, queue()])).toEqual([{ id, ...scope }])
  expect(outcome(id)[1]).toBe('interrupted')
  expect(store.messages.get(replyId)?.usage).toEqual({ stopReason: 'interrupted' })
  // The new reason must reach the run, its reply and the state read from the log alike, or they
  // would tell different stories.
  expect(store.runEvents.state(id)).toMatchObject({ interrupted: true, terminal: { stopReason: 'interrupted', errorCode: 'aborted' } })
})

test('a cancelled wake that did nothing is left out of the conversation', () => {
  const bot = store.bots.get(scope.botId)
  const { groupId, topicId } = createGroup(store, bot ? [bot] : [])
  const usage = (content: string) => {
    const wake = answer({ kind: 'wake', groupId, conversationId: topicId }, content)
    store.runs.finish(wake.id, 'aborted', 'aborted', 'aborted')
    return store.messages.get(wake.replyId)?.usage
  }
  // SQLite's `trim` removes only spaces, so the first reply counts as empty, while a line break
  // counts as content and keeps the second one in the conversation.
  expect([usage('  '), usage('\n')]).toEqual([{ stopReason: 'aborted', silentWake: true }, { stopReason: 'aborted' }])
})

test('what still works: runs, their children and background commands', () => {
  const cycle = { groupId: crypto.randomUUID(), cycleId: crypto.randomUUID() }
  const parent = run(cycle)
  // The child carries neither the group nor the cycle; it counts for the cycle only through its
  // parent, which has ended by the time of the check.
  const child = queue({ parentRunId: parent })
  store.runs.finish(parent, 'done', 'stop')
  const active = () => store.runs.hasActiveForCycle(cycle.groupId, cycle.cycleId)
  expect([active(), store.runs.hasActiveChild(parent), store.runs.childIds(parent, 0)]).toEqual([true, true, [child]])
  store.runs.finish(child, 'aborted', 'aborted')
  expect(active()).toBe(false)

  const started_at = new Date().toISOString()
  const command = { bot_id: scope.botId, run_id: child, tool_call_id: 'c', command: 'x', log_path: 'l', started_at }
  const jobId = insertRow(store, 'background_commands', command)
  // Both runs have ended, so it is the command without an end that keeps the cycle active.
  expect(active()).toBe(true)
  const follower = queue({ triggerKey: `background_finished:${jobId}` })
  // `backgroundChild` is asked with the run that started the command and has to arrive at the run
  // that the command's end set off.
  store.database.run('INSERT INTO background_completion_runs VALUES (?, ?)', jobId, follower)
  expect(store.runs.backgroundChild(child)?.id).toBe(follower)
  expect(store.runs.hasRunAfter(parent)).toBe(true)
})

test('those that have not ended are listed apart', () => {
  const [open, ended] = [run(), run()]
  store.runs.finish(ended, 'done', 'stop')
  const ids = (page = {}) => store.runs.list({ botId: scope.botId, unfinished: true }, page).map(({ id }) => id)
  // `before` excludes the run it names, so the page before the only open run is empty.
  expect([ids(), ids({ before: open })]).toEqual([[open], []])
  expect(store.runs.list({ botId: scope.botId })).toHaveLength(2)
})

test('runs are found by what they were made for', () => {
  const [groupId, taskId, userMessageId] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()]
  // These share the group and the user's message with `first` but are automatic, so `userReply`
  // has to pass over them, whether they were made earlier or later.
  const wake = () => queue({ groupId, userMessageId, automatic: true })
  const wakes = [wake()]
  const first = run({ taskId, groupId, userMessageId, triggerKey: 'key' })
  const second = queue({ taskId, groupId })
  // Made after `second` on purpose: it is a later run, but not one by the user, which is why
  // `hasNewUserRunAfter(second)` is false and `hasRunAfter(second)` true.
  wakes.push(wake())
  const { runs } = store
  expect([runs.trigger('key')?.id, runs.userReply(groupId, userMessageId, scope.botId)?.id]).toEqual([first, first])
  expect(runs.taskRunIds(taskId).toSorted()).toEqual([first, second].toSorted())
  expect([runs.hasNewUserRunAfter(first), runs.hasNewUserRunAfter(second), runs.hasRunAfter(second)]).toEqual([true, false, true])
  const active = () => [runs.hasActiveForTask(taskId, first), runs.hasActiveAutomatic(groupId)]
  expect(active()).toEqual([true, true])
  for (const id of [second, ...wakes]) runs.finish(id, 'aborted', 'aborted')
  // `first` is still running, but it was named as the run to leave out, so its task has no other
  // active run.
  expect(active()).toEqual([false, false])
  // The device is set once: the second try on `first` is refused, and so is one on `second`, which
  // ended without having started.
  expect([first, first, second].map((id) => runs.setRunnerDevice(id, 'device'))).toEqual([true, false, false])
})

test('the tray counts runs at work and pending approvals once each', () => {
  const id = run()
  queue()
  const at = new Date().toISOString()
  const approve = (runId: string): string => insertRow(store, 'approvals', { bot_id: 'b', run_id: runId, created_at: at, expires_at: at })
  // The running run has an approval too and still counts once, and the two approvals of `parked`
  // count as one. The queued run doesn't count, which makes 2.
  for (const runId of [id, 'parked', 'parked']) approve(runId)
  expect(store.runs.activeCount()).toBe(2)
})

test('start-up seals in pages what ended without a seal, and nothing that started meanwhile', () => {
  // Sorted because the pages go by id, so that `ended[1]` is the last of a first page of two.
  const ended = [run(), run(), run()].toSorted()
  for (const id of ended) store.runs.finish(id, 'done', 'stop')
  // Taken before `late` exists; this bound is what keeps a run that starts during the sealing out
  // of the pages.
  const maxRunRowId = store.runEvents.latestRunRowId()
  const late = run()
  store.runs.finish(late, 'done', 'stop')
  const first = store.runEvents.sealTerminalPage({ limit: 2, maxRunRowId })
  expect(first).toEqual({ count: 2, last: ended[1] })
  expect(store.runEvents.sealTerminalPage({ after: first.last, maxRunRowId })).toEqual({ count: 1, last: ended[2] })
  expect([...ended, late].map((id) => store.runEvents.publicPage(id, 0).settled)).toEqual([true, true, true, false])
  // Sealing again gives the same answer as the first time, while a run that hasn't ended gives
  // undefined.
  expect(store.runEvents.sealTerminal(late)).toEqual(store.runEvents.sealTerminal(late))
  expect(store.runEvents.sealTerminal(run())).toBeUndefined()
})

test('an event stands or falls with the write it belongs to', () => {
  const id = queue()
  const fail = (): never =>
    store.database.transaction(() => {
      // Writes the status and an event; the error afterwards has to undo both, so the log is back
      // to `run.created` alone.
      store.runs.start(id)
      throw new Error('failed later')
    })
  expect(fail).toThrow('failed later')
  expect(kinds(id)).toEqual(['run.created'])
  // A kind with a capital letter, one of 81 characters and an empty one are all refused.
  for (const kind of ['Run', `a${'b'.repeat(80)}`, '']) {
    expect(() => store.runEvents.append({ runId: id, conversationId: 'c', kind })).toThrow('Invalid run event kind')
  }
})

test('start-up finds how far each session file has come', () => {
  const [first, second] = [run(), run()]
  for (const id of [first, second]) store.runs.session(id, 'a.jsonl')
  store.runs.session(run(), 'b.jsonl')
  const factSeq = store.runEvents.append({ runId: first, conversationId: scope.conversationId, kind: 'tool.called' }).seq
  // The marker belongs to another run than the fact, but both runs share the file, and that is
  // what counts.
  const marker = { runId: second, conversationId: scope.conversationId, kind: 'session.synced', payload: { throughSeq: factSeq }, sessionEntryId: 'e' }
  const { seq } = store.runEvents.append(marker)
  store.runs.finish(first, 'done', 'stop')

  const [a, b, ...others] = store.runEvents.sessionTailCandidates()
  // Neither the marker itself nor the later `run.finished` moves `factSeq`, which stays at the
  // tool call. The run named is the newer one of the file.
  expect(a).toMatchObject({ file: 'a.jsonl', runId: second, factSeq, marker: { seq, kind: 'session.synced', throughSeq: factSeq, sessionEntryId: 'e' } })
  expect(b).toMatchObject({ file: 'b.jsonl', marker: null })
  expect(others).toEqual([])
  // The first argument is the file to go on after, the second the size of the page.
  expect(store.runEvents.sessionTailCandidates('a.jsonl', 1)).toEqual([b])
  expect([store.runEvents.sessionFactSeq('a.jsonl'), store.runEvents.sessionFactSeq('none')]).toEqual([factSeq, 0])
})
