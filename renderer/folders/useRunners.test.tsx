/*
 * Runs `useRunners` in a browser against a pair of connected peers, one of which plays the server.
 * It follows the list through a change event, a late failure and a change of peer.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'

import { DeviceEvents, DeviceMethods } from '#contract/remote/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { useRunners } from './useRunners.ts'

const now = new Date().toISOString()
const target = `runner:${'a'.repeat(64)}`
const device = { id: crypto.randomUUID(), name: 'Studio', kind: 'runner', target, createdAt: now, lastSeenAt: null, revokedAt: null, online: true } as const

test('paired computers are told anew with each change, and none when they can’t be read', async () => {
  const [page, brain] = connectedPeers(DeviceMethods, DeviceEvents)
  // One revoked, one of another kind and one without a target: each fails a different condition of
  // the filter.
  const others = [{ ...device, revokedAt: now }, { ...device, kind: 'phone' as const }, { ...device, target: undefined }]
  // Keeps the first read pending, so that the change event has to overtake it.
  const slow = Promise.withResolvers<never>()
  brain.handle('devices.list', () => slow.promise)
  const { result, rerender } = await renderHook((peer: typeof page = page) => useRunners(peer))

  brain.handle('devices.list', () => ({ items: [...others, device], nextAfter: null }))
  brain.emit('devices.changed', {})
  await expect.poll(() => result.current).toEqual([{ id: target, name: 'Studio', online: true }])
  // A failed read counts as an empty list; the runner must survive because this read was already
  // superseded.
  slow.reject(new Error('late'))
  await rerender(page)
  expect(result.current).toHaveLength(1)

  // Nothing answers `devices.list` here, so the old peer's runners must be gone.
  const [unserved] = connectedPeers(DeviceMethods, DeviceEvents)
  await rerender(unserved)
  expect(result.current).toEqual([])
})
