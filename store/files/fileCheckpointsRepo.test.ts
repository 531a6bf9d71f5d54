/*
 * Exercises the checkpoint repository against a fresh store for each test: merging later changes
 * of a run, listing, counting image bytes, expiry, the restore journal and the capture kept with a
 * reply. The helpers build checkpoints with random ids and sensible defaults, so a test names only
 * the fields it is about. The clock stands still unless `later` moves it, which makes order and
 * expiry predictable.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { FileRestore } from '#contract/changes/checkpoint.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'
import type { CheckpointImage } from './checkpointImage.ts'
import type { StoredCheckpoint } from './fileCheckpointsRepo.ts'

let store: Store
beforeEach((test) => {
  store = createTestStore(test)
  // Only Date is faked, so real timers and promises still run. The returned function restores the
  // clock after each test.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => void vi.useRealTimers()
})

const botId = crypto.randomUUID()
const later = (): void => void vi.advanceTimersByTime(1000)
/**
 * Hash and blob follow from the letter alone, so two images with the same letter share one blob.
 */
const image = (letter: string, bytes = 10): CheckpointImage => ({ hash: letter.repeat(64), blob: letter.repeat(64), bytes, mode: 0o644 })

interface File {
  kind?: StoredCheckpoint['items'][number]['kind']
  before?: CheckpointImage | null
  after?: CheckpointImage | null
  reason?: StoredCheckpoint['items'][number]['reason']
}

/**
 * Each call makes a new run unless `fields` gives a `runId`; merging into an existing checkpoint
 * needs that id passed on.
 */
function checkpoint(files: Record<string, File> = {}, fields: Partial<StoredCheckpoint> = {}): StoredCheckpoint {
  const entries = Object.entries(files).map(([path, file]) => ({ id: crypto.randomUUID(), path, ...file }))
  return {
    id: crypto.randomUUID(),
    botId,
    runId: crypto.randomUUID(),
    scopeKey: 'topic',
    root: '/r',
    identity: { path: '/r', device: '1', inode: '2' },
    state: 'available',
    version: 1,
    truncated: false,
    createdAt: new Date().toISOString(),
    items: entries.map(({ id, path, kind = 'modify', reason = null }) => ({ id, path, kind, reason, restorable: reason === null })),
    images: new Map(entries.map(({ id, before = null, after = null }) => [id, { before, after }])),
    ...fields,
  }
}

function create(files?: Record<string, File>, fields?: Partial<StoredCheckpoint>): StoredCheckpoint {
  const created = checkpoint(files, fields)
  store.fileCheckpoints.create(created)
  return created
}

/** Records the restore of every file of a checkpoint. */
function restore({ id: checkpointId, items }: StoredCheckpoint): FileRestore {
  // Moves the clock so that successive restores get different times and can be told apart by age.
  later()
  const at = new Date().toISOString()
  const pending = items.map(({ id }) => ({ itemId: id, state: 'pending' as const }))
  const created: FileRestore = { id: crypto.randomUUID(), checkpointId, state: 'intent', recoveryPath: '/kept', createdAt: at, updatedAt: at, items: pending }
  store.fileCheckpoints.intent(created)
  return created
}

test('a later change of the run keeps the first version of each file and takes the last', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((letter) => image(letter)) as [CheckpointImage, CheckpointImage, CheckpointImage]
  // Three cases: an edited file with both images, an added one without a first version, and one
  // whose images weren't kept.
  const first = create({ '/r/edited': { before: a, after: b }, '/r/added': { kind: 'add', after: a }, '/r/big': { reason: 'quota' } })
  // Items are read back ordered by path, so the expected ones are sorted the same way.
  expect(store.fileCheckpoints.get(first.id)).toEqual({
    ...first,
    items: first.items.toSorted((x, y) => (x.path < y.path ? -1 : 1)),
  })

  const { runId } = first
  const files = { '/r/edited': { before: b, after: c }, '/r/added': { before: a, after: b }, '/r/big': { before: a, after: b }, '/r/new': {} }
  store.fileCheckpoints.merge(checkpoint(files, { runId, truncated: true }))
  const merged = store.fileCheckpoints.forRun(runId, '/r')
  expect(merged).toMatchObject({ id: first.id, version: 2, state: 'available', truncated: true })
  const imagesOf = (path: string) => merged?.images.get(merged.items.find((item) => item.path === path)?.id ?? '')
  // The second change went from b to c, but the first version stays a.
  expect(imagesOf('/r/edited')).toEqual({ before: a, after: c })
  // An added file had nothing before the run, so the offered first version a is ignored.
  expect(imagesOf('/r/added')).toEqual({ before: null, after: b })
  // This file wasn't added and had no first version stored, so it takes the one that comes later.
  expect(imagesOf('/r/big')).toEqual({ before: a, after: b })

  store.fileCheckpoints.merge(checkpoint({ '/r/new': { reason: 'quota' } }, { runId }))
  // One item with a reason makes the checkpoint partial. `truncated` stays true although this
  // merge passed false.
  expect(store.fileCheckpoints.get(first.id)).toMatchObject({ version: 3, state: 'partial', truncated: true })
})

test('a run\'s checkpoint takes nothing from another place', () => {
  const { id, runId } = create({ '/r/a': {} })
  // Each variant differs in one respect only: the Bot, the scope, or the inode of an equal path.
  for (const other of [{ botId: crypto.randomUUID() }, { scopeKey: 'x' }, { identity: { path: '/r', device: '1', inode: '3' } }]) {
    expect(() => store.fileCheckpoints.merge(checkpoint({ '/r/b': {} }, { runId, ...other }))).toThrow('checkpoint_identity_changed')
  }
  // The refused merges left neither a new item nor a higher version.
  expect(store.fileCheckpoints.get(id)).toMatchObject({ version: 1, items: [{ path: '/r/a' }] })
})

test('a place lists its checkpoints in the order in which they were taken', () => {
  // The clock doesn't move between these, so all have the same `createdAt` and the order can't
  // rest on it alone.
  const [first, second, third] = [create(), create({}, { botId: crypto.randomUUID() }), create()] as const
  create({}, { scopeKey: 'x' })
  const ids = (...[limit, before, bot = null]: [number, string?, (string | null)?]): string[] =>
    store.fileCheckpoints.list({ botId: bot, scopeKey: 'topic', root: '/r' }, limit, before).map(({ id }) => id)
  // A limit of 1 returns two: one row beyond the limit, which tells the caller that more follow.
  // With no Bot given, those of other Bots are listed too.
  expect(ids(1)).toEqual([third.id, second.id])
  expect(ids(1, second.id)).toEqual([first.id])
  expect(ids(5, undefined, botId)).toEqual([third.id, first.id])
  // An unknown starting point gives an empty list, not the first page.
  expect(ids(5, crypto.randomUUID())).toEqual([])
})

test('a blob counts once for each checkpoint', () => {
  const [a, b] = [image('a', 10), image('b', 7)]
  const first = create({ '/r/x': { before: a, after: b }, '/r/y': { after: a } })
  // Blob a appears in both files but counts once: 10 + 7 = 17.
  expect(store.fileCheckpoints.imageBytes(first)).toBe(17)
  create({ '/r/x': { before: a } }, { identity: { path: '/r', device: '1', inode: '3' } })
  // Across checkpoints the same blob counts again: 17 + 10 = 27.
  expect(store.fileCheckpoints.reservedBytes()).toBe(27)
  // Items are counted by device and inode, so the file under inode 3 is left out.
  expect(store.fileCheckpoints.projectItems({ device: '1', inode: '2' })).toBe(2)
})

test('an old checkpoint expires unless its run or a restore still needs it', () => {
  const file = { '/r/a': { before: image('a') } }
  const [old, active, restored] = [create(file), create(file), create(file)] as const
  const { id: restoreId } = restore(restored)
  // An interrupted restore still needs its images, so it protects the checkpoint just as the
  // active run does.
  store.fileCheckpoints.settle(restoreId, 'interrupted')
  later()
  const expire = () => store.fileCheckpoints.expireBefore(new Date().toISOString(), new Set([active.runId]))
  expect(expire()).toEqual([{ id: old.id, botId }])
  // Expiry keeps the row and its items as a record, but drops the images and gives each file a
  // reason why it can't be restored.
  expect(store.fileCheckpoints.get(old.id)).toMatchObject({
    state: 'expired',
    version: 2,
    items: [{ path: '/r/a', restorable: false, reason: 'snapshot_missing' }],
    images: new Map([[old.items[0]?.id, { before: null, after: null }]]),
  })
  // The two checkpoints that remain hold 10 bytes each.
  expect(store.fileCheckpoints.reservedBytes()).toBe(20)
  expect(() => restore(old)).toThrow('checkpoint_stale')
  expect(() => store.fileCheckpoints.merge(checkpoint(file, { runId: old.runId }))).toThrow('checkpoint_stale')

  store.fileCheckpoints.settle(restoreId, 'done')
  expect(expire()).toEqual([{ id: restored.id, botId }])
  // The active run still protects its checkpoint, and those already expired aren't reported again.
  expect(expire()).toEqual([])
})

test('the journal tells how far a restore came', () => {
  const kept = create({ '/r/a': {}, '/r/b': {}, '/r/c': {} })
  const [a = '', b = ''] = kept.items.map(({ id }) => id)
  const { id } = restore(kept)
  store.fileCheckpoints.settle(id, 'running')
  store.fileCheckpoints.item(id, a, 'restored')
  store.fileCheckpoints.item(id, b, 'conflict')
  // The third file never got an outcome of its own; the journal ends up showing it as interrupted.
  store.fileCheckpoints.finishPending(id)
  store.fileCheckpoints.settle(id, 'interrupted')
  const read = store.fileCheckpoints.restore(id)
  expect(read).toMatchObject({ state: 'interrupted', recoveryPath: '/kept' })
  // Outcomes are looked up by item id, so the test doesn't depend on the order in which the
  // journal returns them.
  const outcomes = kept.items.map(({ id: itemId }) => read?.items.find((item) => item.itemId === itemId))
  expect(outcomes.map((item) => [item?.state, item?.reason])).toEqual([
    ['restored', null],
    ['conflict', 'file_changed'],
    ['interrupted', 'recovery_interrupted'],
  ])
  // A conflict left its file as it was, so only the restored path counts, both by checkpoint and
  // by run.
  expect(store.fileCheckpoints.restoredPaths(kept.id)).toEqual(new Set(['/r/a']))
  expect(store.fileCheckpoints.restoredRunPaths(kept.runId)).toEqual(new Set(['/r/a']))

  const next = restore(kept)
  // Newest first, again with one row beyond the limit.
  expect(store.fileCheckpoints.restores(kept.id, 1).map((one) => one.id)).toEqual([next.id, id])
  expect(store.fileCheckpoints.restores(kept.id, 1, next.id).map((one) => one.id)).toEqual([id])
})

test('the reply of a finished run keeps the first capture', () => {
  const bot = createBot(store)
  const conversationId = store.topics.create({ botId: bot.id }).id
  const { id: runId } = createRun(store, { botId: bot.id, conversationId })
  const reply = store.messages.create({ conversationId, role: 'assistant', content: '', status: 'streaming', runId, usage: { cost: 1 } })
  store.runs.start(runId)
  store.runs.reply(runId, reply.id)
  const skipped = { state: 'skipped', reason: 'capture_failed' } as const
  // A capture can be saved only once the run has finished.
  expect(() => store.fileCheckpoints.saveCapture(runId, skipped)).toThrow('Checkpoint run is not finished')
  expect(store.fileCheckpoints.hasWriteToolEvidence(runId)).toBe(false)
  const call = { message_id: reply.id, tool_call_id: 'c', tool: 'edit_file', summary: '', status: 'done', created_at: reply.createdAt }
  insertRow(store, 'tool_calls', call)
  // The evidence is a call of an editing tool recorded on the run's reply.
  expect(store.fileCheckpoints.hasWriteToolEvidence(runId)).toBe(true)

  store.runs.finish(runId, 'done', 'stop')
  expect(store.fileCheckpoints.capture(runId)).toBeUndefined()
  const retained = { state: 'retained', checkpointId: crypto.randomUUID(), reason: null } as const
  store.fileCheckpoints.saveCapture(runId, retained)
  // The second capture is ignored without an error, so saving again can't replace a retained
  // checkpoint.
  store.fileCheckpoints.saveCapture(runId, skipped)
  expect(store.fileCheckpoints.capture(runId)).toEqual(retained)
  // The capture is stored within the reply's usage, next to the cost that was already there.
  expect(store.messages.get(reply.id)?.usage).toMatchObject({ cost: 1, fileCheckpoint: retained })
})
