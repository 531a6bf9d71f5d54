/*
 * Checks the two ends of a channel: messages are held until start, arrive in order before the
 * close, and move along when an end is transferred.
 */
import { expect, test } from 'vitest'

import { createChannel } from './port.ts'

/**
 * Gives queued deliveries a turn of the event loop to run.
 */
const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve))

test('messages wait for the start, keep their order and come before the close', async () => {
  const [near, far] = createChannel()
  const seen: unknown[] = []
  far.onMessage((message) => seen.push(message))
  far.onClose(() => seen.push('closed'))
  const bytes = new Uint8Array([1, 2])
  near.post({ bytes })
  // Changed after posting, yet 1 must arrive, so the content is fixed at the post.
  bytes[0] = 9
  near.post('second')
  near.close()
  await turn()
  expect(seen).toEqual([])

  far.start()
  await turn()
  expect(seen).toEqual([{ bytes: new Uint8Array([1, 2]) }, 'second', 'closed'])
})

test('an end that was handed away takes along what waits in it', async () => {
  const [near, far] = createChannel()
  const sent: unknown[] = []
  near.post(1)
  // The waiting 1 goes to the new carrier, and the later 2 follows it.
  const stays = far.transfer({ post: (message) => sent.push(message), close: () => sent.push('closed') })
  near.post(2)
  const seen: unknown[] = []
  near.onMessage((message) => seen.push(message))
  near.start()
  stays.receive('answer')
  await turn()
  near.close()
  expect(sent).toEqual([1, 2, 'closed'])
  expect(seen).toEqual(['answer'])
  expect(() => far.transfer({ post() {}, close() {} })).toThrow('unused end')
})
