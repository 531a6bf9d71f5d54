/*
 * Tests forked children with real processes: messages and ports in both directions, signals, exit
 * codes and the death of a parent. Two tests fork the echo fixture directly and drive it with
 * named messages; the third starts a parent process and reads a pid from its output.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { expect, test, vi } from 'vitest'

import { createChannel } from '../ports/port.ts'
import { forkChild } from './fork.ts'

// Whole processes start here, which a busy machine may take long for.
vi.setConfig({ testTimeout: 60_000 })

const entry = join(import.meta.dirname, 'fixtures', 'echo.ts')
/**
 * Resolves with the first value and then stops listening. The event must not fire while it is
 * being subscribed to, as `stop` has no value until then.
 */
const nextMessage = <T>(event: (listener: (value: T) => void) => () => void): Promise<T> =>
  new Promise((resolve) => {
    const stop = event((value) => {
      stop()
      resolve(value)
    })
  })

test('a child gets its ports in order, talks bytes and closes both ways, and its last message comes before its exit', async () => {
  const child = forkChild({ entry, env: { ONLY: 'this' }, name: 'Echo' })
  // Messages and the exit code go into one list, so their order can be checked at the end. Byte
  // arrays are noted by length, which spares comparing twenty million bytes.
  const seen: unknown[] = []
  child.onMessage((message) => seen.push(message instanceof Uint8Array ? message.length : message))
  child.onExit((code) => seen.push(code))

  const channels = Array.from({ length: 5 }, createChannel)
  // Each port is given its own index before its far end is sent, so the answers show that early
  // messages arrive and that the ports keep their order.
  for (const [index, [near]] of channels.entries()) near.post(new Uint8Array([index]))
  child.post('bootstrap', channels.map(([, far]) => far))
  const answers = await Promise.all(channels.map(([near]) => {
    const answer = nextMessage(near.onMessage)
    near.start()
    return answer
  }))
  expect(answers).toEqual([0, 1, 2, 3, 4].map((index) => ({ index, value: new Uint8Array([index]) })))

  const closed = nextMessage(child.onMessage)
  channels[2]?.[0].close()
  expect(await closed).toBe('port 2 closed')

  const environment = nextMessage(child.onMessage)
  child.post('environment')
  expect(await environment).toEqual({ ONLY: 'this' })

  const portEnd = nextMessage(channels[0]![0].onClose)
  const exit = nextMessage(child.onExit)
  child.post('fail')
  expect(await exit).toBe(3)
  await portEnd
  expect(seen.slice(-3)).toEqual([20_000_000, 'last words', 3])
})

test('a child leaves signals to its parent, who can always end it', async () => {
  const child = forkChild({ entry, env: {}, name: 'Echo' })
  const channels = Array.from({ length: 5 }, createChannel)
  const closed = nextMessage(child.onMessage)
  child.post('bootstrap', channels.map(([, far]) => far))
  channels[2]?.[0].close()
  // This message shows that the child is up. A signal sent earlier could meet the default
  // handling, which ends a process.
  await closed
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.kill(child.pid!, signal)
  const environment = nextMessage(child.onMessage)
  child.post('environment')
  expect(await environment).toEqual({})
  const exit = nextMessage(child.onExit)
  // Sends SIGKILL, which a process can't handle or ignore, unlike the three signals above.
  child.kill()
  await exit
})

test('a child ends when its parent is killed', async () => {
  const parent = spawn(process.execPath, [join(import.meta.dirname, 'fixtures', 'parent.ts')], { stdio: ['ignore', 'pipe', 'inherit'] })
  const [line] = (await once(parent.stdout, 'data')) as [Buffer]
  const pid = Number(line.toString())
  expect(alive(pid)).toBe(true)
  parent.kill('SIGKILL')
  // The child ends on its own only after it notices the loss of its parent, hence the polling.
  await expect.poll(() => alive(pid), { timeout: 10_000 }).toBe(false)
})

/** A process that has ended but was not waited for yet still has its id. */
function alive(pid: number): boolean {
  try {
    // Signal 0 delivers nothing but throws when no process has the id.
    process.kill(pid, 0)
    // In this file the state follows the name in parentheses, and `Z` marks a process that has
    // ended but was not waited for. If the file vanishes before it is read, the `catch` gives
    // false as well.
    return process.platform !== 'linux' || !readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ')
  } catch {
    return false
  }
}
