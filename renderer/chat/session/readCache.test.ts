/*
 * Checks how ChatReadCache joins, renews, limits and ends reads over a pair of connected peers.
 * `open` supplies an operation whose promises the tests settle by hand, so a read stays at work
 * for as long as a test needs. A lane calls its operation in a later microtask, hence the polling
 * of the call count.
 */
import { expect, test, vi } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { ChatReadCache } from './readCache.ts'

/** Reads that end when the test says so. */
function open() {
  const [page, brain] = connectedPeers(Methods, Events)
  const cache = new ChatReadCache(page)
  const answers: PromiseWithResolvers<Message[]>[] = []
  const operation = vi.fn((_signal: AbortSignal) => {
    const answer = Promise.withResolvers<Message[]>()
    answers.push(answer)
    return answer.promise
  })
  const read = (key = 'a', signal = new AbortController().signal) => cache.read('history', key, operation, signal)
  return { brain, cache, answers, operation, read }
}

test('two readers share one read, which ends when both have given up', async () => {
  const { answers, operation, read } = open()
  const [one, other] = [new AbortController(), new AbortController()]
  const reads = [read('a', one.signal), read('a', other.signal)]
  await expect.poll(() => operation.mock.calls.length).toBe(1)
  one.abort()
  await expect(reads[0]).rejects.toThrow()
  expect(operation.mock.lastCall?.[0].aborted).toBe(false)
  other.abort()
  await expect(reads[1]).rejects.toThrow()
  expect(operation.mock.lastCall?.[0].aborted).toBe(true)

  const next = read()
  expect(operation).toHaveBeenCalledOnce()
  // The operation ignores its signal, so the read that was given up is still at work, and the lane
  // opened for `next` waits until it settles before calling the operation again.
  answers[0]?.reject(new Error('aborted'))
  await expect.poll(() => operation.mock.calls.length).toBe(2)
  answers[1]?.resolve([])
  expect(await next).toEqual([])
})

test('whoever asks after a change gets an answer from after it', async () => {
  const { brain, answers, operation, read } = open()
  const before = read()
  await expect.poll(() => operation.mock.calls.length).toBe(1)
  // This raises the epoch, so the next read under the same key opens a second lane although the
  // first still runs.
  brain.emit('bots.changed', { botId: crypto.randomUUID(), reason: 'updated' })
  const after = read()
  await expect.poll(() => operation.mock.calls.length).toBe(2)
  for (const answer of answers) answer.resolve([])
  await Promise.all([before, after])
})

test('only so many reads run at once, and none after the end', async () => {
  const { cache, read } = open()
  const reads = Array.from({ length: 16 }, (_, index) => read(`${index}`))
  // Sixteen keys hold all the lanes; a seventeenth key is refused at once instead of being queued.
  await expect(read('one more')).rejects.toThrow('Read capacity reached')
  cache.dispose()
  expect((await Promise.allSettled(reads)).every(({ status }) => status === 'rejected')).toBe(true)
  await expect(read()).rejects.toThrow()
})
