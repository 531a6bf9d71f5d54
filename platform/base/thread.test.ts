/*
 * Runs a real worker thread through its whole life: queued calls, failure, abort, sudden end and
 * orderly end. The worker's count keeps a running total in its own memory, so the numbers that
 * come back tell whether the same thread answered or a new one.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test } from 'vitest'

import type { worker } from './fixtures/worker.ts'
import { Thread } from './thread.ts'

function start(): { thread: Thread<typeof worker>; file: string } {
  const folder = mkdtempSync(join(tmpdir(), 'thread-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'end')
  return { thread: new Thread(new URL('fixtures/worker.ts', import.meta.url), { data: file }), file }
}

test('a thread answers in order, tells what failed, and finishes before it ends', async () => {
  const { thread, file } = start()
  const calls = [thread.call('count', 1), thread.call('fail', undefined as never), thread.call('count', 2)]
  // Closing refuses new calls at once, but the thread is told to finish only when the queue is
  // empty, so all three calls still get their answers.
  const ended = thread[Symbol.asyncDispose]()
  expect(await Promise.allSettled(calls)).toMatchObject([{ value: 1 }, { reason: { name: 'RangeError', message: 'too far' } }, { value: 3 }])
  await ended
  expect(readFileSync(file, 'utf8')).toBe('ended after 3')
  await expect(thread.call('count', 1)).rejects.toThrow('thread_closed')
})

test('a call that is given up or ends the thread leaves the others their turn', async () => {
  await using thread = start().thread
  const abort = new AbortController()
  const spinning = thread.call('spin', undefined as never, abort.signal)
  const waiting = thread.call('count', 5, abort.signal)
  const patient = thread.call('count', 1)
  // Listeners run in the order they were added. Giving up spinning hands waiting to a second
  // thread, which is terminated in turn, so patient gets a third one and its total is 1, not 6.
  abort.abort(new Error('enough'))
  await expect(spinning).rejects.toThrow('enough')
  await expect(waiting).rejects.toThrow('enough')
  expect(await patient).toBe(1)
  const [ending, next] = [thread.call('end', undefined as never), thread.call('count', 7)]
  await expect(ending).rejects.toThrow('thread_ended')
  expect(await next).toBe(7)
})
