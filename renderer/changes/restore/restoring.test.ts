import { expect, test, vi } from 'vitest'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { RestoreRequests } from './requests.ts'
import { Restoring } from './restoring.ts'

/**
 * Pads the number to a well-formed UUID, so `id(11)` ends in `000000000011`.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const at = '2026-03-04T08:00:00.000Z'
const paths = ['/a/one', '/a/two']

/**
 * Sets up one checkpoint at version 4 with two restorable files. `requests` is shared by all panes
 * that `begin` makes from one `open`, which is what lets a second pane find the request of the
 * first.
 */
async function open(answer: (requestId: string) => 'done' | 'running') {
  const [peer, brain] = connectedPeers(Methods, Events)
  const checkpoint = { id: id(1), botId: id(2), runId: id(3), root: '/a', state: 'available' as const, version: 4, createdAt: at, truncated: false }
  const asked: { requestId: string; itemIds: string[]; expectedVersion: number }[] = []
  brain.handle('changes.checkpoints.forRun', () => [{ ...checkpoint, rootId: 'home' }])
  brain.handle('changes.checkpoints.get', () => ({
    ...checkpoint, items: paths.map((path, index) => ({ id: id(10 + index), path, kind: 'modify' as const, restorable: true, reason: null })),
  }))
  brain.handle('changes.checkpoints.restores', () => ({ items: [], nextBefore: null }))
  brain.handle('changes.checkpoints.restore', ({ requestId, itemIds, expectedVersion }) => {
    // Recorded before `answer` runs, so that calls which `answer` refuses by throwing are counted
    // as well.
    asked.push({ requestId, itemIds, expectedVersion })
    const state = answer(requestId)
    const items = itemIds.map((itemId) => ({ itemId, state: state === 'done' ? 'restored' as const : 'pending' as const }))
    // The receipt takes the request's id. `Restoring` relies on this match to clear its pending
    // request.
    return { id: requestId, checkpointId: id(1), state, recoveryPath: '/', createdAt: at, updatedAt: at, items }
  })
  const requests = new RestoreRequests()
  const begin = async () => {
    const restoring = new Restoring({ peer, target: { conversationKey: `dm:${id(2)}` }, runId: id(3), requests })
    const close = restoring.open()
    // `isReading` starts out true, so this can't pass before the first read has ended.
    await vi.waitFor(() => expect(restoring.getSnapshot().isReading).toBe(false))
    return { restoring, close }
  }
  return { asked, begin }
}

test('a restore that no answer settled is sent again unchanged, also from a pane that was opened anew', async () => {
  let state: 'done' | 'running' = 'running'
  const { asked, begin } = await open(() => state)
  const first = await begin()
  first.restoring.choose(['/a/two'], true)
  await first.restoring.restore(['/a/two'])
  first.close()

  const { restoring } = await begin()
  // The tick comes from the held request, whose item ids the read turned back into paths.
  expect([...restoring.getSnapshot().chosen]).toEqual(['/a/two'])
  // Has no effect while a request is pending. The `restore(paths)` below names both files, yet the
  // second call still carries only `/a/two`.
  restoring.choose(['/a/one'], true)
  state = 'done'
  await restoring.restore(paths)
  // `/a/two` has index 1 in `paths`, hence the item id `id(10 + 1)`.
  expect(asked[0]).toMatchObject({ itemIds: [id(11)], expectedVersion: 4 })
  expect(asked[1]).toEqual(asked[0])
  expect(restoring.getSnapshot()).toMatchObject({ pending: undefined, outcome: { state: 'done' }, chosen: new Set() })
})

test('a restore that was refused leaves the person free to choose again', async () => {
  const { asked, begin } = await open(() => {
    // `busy` counts as a refusal, unlike a timeout or a closed connection, so the request is
    // dropped and not kept for repeating.
    throw new RpcError(RpcErrorCodes.busy, 'changes_busy')
  })
  const { restoring } = await begin()
  restoring.choose(paths, true)
  await restoring.restore(paths)
  expect(restoring.getSnapshot()).toMatchObject({ error: 'changes.error.changes_busy', pending: undefined, isWorking: false })
  restoring.choose(['/a/two'], false)
  await restoring.restore(['/a/one'])
  expect(asked.map(({ itemIds }) => itemIds.length)).toEqual([2, 1])
  // A different request id shows that the second call is a new restore and no repeat.
  expect(asked[1]?.requestId).not.toBe(asked[0]?.requestId)
})

test('a restore is not lost that the person asks for while the checkpoints are being read again', async () => {
  const { asked, begin } = await open(() => 'done')
  const { restoring } = await begin()
  // Not awaited yet, so the restore starts during the read. The checkpoint from the first read
  // stays in the state meanwhile and gives the restore its items.
  const reading = restoring.reload()
  await restoring.restore(['/a/one'])
  await reading
  expect(asked).toMatchObject([{ itemIds: [id(10)] }])
  expect(restoring.getSnapshot()).toMatchObject({ pending: undefined, outcome: { state: 'done' }, isWorking: false })
})
