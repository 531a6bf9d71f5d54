/*
 * Checks what businessPort sends over a real MessageChannel, and when it refuses a request. The
 * first test compares scheduled and plain ports message by message, the second fills the queue to
 * its limits and frees one place again.
 */
import { expect, test } from 'vitest'

import { businessPort } from './businessPort.ts'

const request = (method: string, id: string) => ({ jsonrpc: '2.0', id, method }) as const

function connect(scheduled: boolean) {
  const { port1, port2 } = new MessageChannel()
  const received: unknown[] = []
  port2.addEventListener('message', ({ data }: MessageEvent<unknown>) => void received.push(data))
  port2.start()
  const port = businessPort(port1, scheduled)
  /** Messages of a port arrive in order, so what was posted before has arrived with this one. */
  const settled = async (): Promise<unknown[]> => {
    // Posted on the raw port, so the marker arrives unwrapped in both modes.
    port1.postMessage('end')
    await expect.poll(() => received.at(-1)).toBe('end')
    // Empties the record for the next call and cuts off the marker.
    return received.splice(0).slice(0, -1)
  }
  return { port, far: port2, settled }
}

test('a scheduled port tells the deadline and what is given up, a plain one only the request', async () => {
  for (const scheduled of [true, false]) {
    const { port, settled } = connect(scheduled)
    port.postRequest?.(request('bots.list', 'a'), 5)
    port.cancelRequest?.('a')
    port.dispose?.()
    expect(await settled()).toEqual(
      scheduled
        ? [{ kind: 'request', message: request('bots.list', 'a'), deadline: 5 }, { kind: 'cancel', id: 'a' }, { kind: 'dispose' }]
        : [request('bots.list', 'a')],
    )
  }
})

test('a full queue refuses at once, keeps its last places for cancelling, and empties with the answers', async () => {
  const { port, far } = connect(true)
  const answered = new Promise((resolve) => port.onMessage(resolve))
  const post = (method: string, id: string): void => port.postRequest?.(request(method, id), 5)
  // An ordinary method is refused at 78 open requests, teams.cancel at 79 and chat.abort at 80, so
  // each kind below still finds one place.
  for (let index = 0; index < 78; index++) post('bots.list', `${index}`)
  expect(() => post('bots.list', 'more')).toThrow('GUI request queue full')
  post('teams.cancel', 'cancel')
  expect(() => post('teams.cancel', 'more')).toThrow('GUI request queue full')
  post('chat.abort', 'abort')
  expect(() => post('chat.abort', 'more')).toThrow('GUI request queue full')
  far.postMessage({ jsonrpc: '2.0', id: '0', result: null })
  // The id is settled before the listener is called, so one of the 80 places is free by now.
  await answered
  post('chat.abort', 'again')
})
