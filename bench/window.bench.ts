/*
 * Starts the program with its developer tools open, connects to its page and takes three kinds of
 * figures there: bytes that block the first frame, the time of a call, and memory. The two scripts
 * further down are run inside the page as text, while memory is read from outside by process id.
 * The program therefore has to run until the last figure is in, and is ended after that.
 */
import { spawn } from 'node:child_process'
import { join } from 'node:path'

import { chromium } from 'playwright-core'

import { readDescriptor } from '#main/startup/descriptor.ts'
import { devToolsAddress } from '#platform/shell/testing/devToolsAddress.ts'

import { createDataFolder, startProgram } from '../test/owner.ts'
import type { Ratio } from './ratio.ts'
import { residentBytes } from './residentBytes.ts'

/** What the first frame waits for, what a call from the page costs, and the memory of the program's processes. */
export async function measure(): Promise<Ratio[]> {
  await using folder = await createDataFolder()
  await using program = startProgram(folder.path, [], { VESKBOT_DEVTOOLS: '1' })
  const browser = await chromium.connectOverCDP(await devToolsAddress(join(folder.path, 'gui-instance'), AbortSignal.timeout(30_000)))
  const [page] = browser.contexts()[0]?.pages() ?? []
  if (!page) throw new Error('The program has no window')
  // A visible button shows that the page has drawn its interface, so the files it started with are
  // among its resource entries.
  await page.getByRole('button').first().waitFor()
  // Both sums are of unpacked sizes. If a bundle of 400 kB blocks the first frame along with
  // another 100 kB, the ratio is 1.25.
  const firstFrame = await page.evaluate<{ ours: number; base: number }>(measureFirstFrame)
  // The two calls take turns for 300 rounds, so a slow moment hits both alike. The first 50 times
  // of each are dropped as warm-up, and of the 250 left, sorted, the one at index 125 is taken.
  const calls = await page.evaluate<{ ours: number; base: number }>(measureCalls)
  const memory = memoryOf({ ...(await readDescriptor(folder.path)), interfacePid: program.pid })
  process.kill(program.pid, 'SIGTERM')
  await program.ended
  return [
    { name: 'What the first frame waits for / the start-up bundle', ...firstFrame, aim: 1 },
    { name: "A page's call to the brain / an echo by the window's own process", ...calls },
    ...memory,
  ]
}

const measureFirstFrame = `(() => {
  const files = performance.getEntriesByType('resource')
  const size = (some) => some.reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0)
  return {
    ours: size(files.filter(({ renderBlockingStatus }) => renderBlockingStatus === 'blocking')),
    base: size(files.filter(({ name }) => name.includes('/assets/index-'))),
  }
})()`

// The window's process answers a method that nobody has by itself: an echo on the very same port.
const measureCalls = `(async () => {
  const port = await new Promise((resolve) => veskbot.onPort(resolve))
  const call = (method) => new Promise((resolve) => {
    const id = crypto.randomUUID()
    const start = performance.now()
    port.addEventListener('message', function listen({ data }) {
      if (data.id !== id) return
      port.removeEventListener('message', listen)
      resolve(performance.now() - start)
    })
    port.postMessage({ kind: 'request', message: { jsonrpc: '2.0', id, method }, deadline: Date.now() + 10000 })
  })
  const times = { ours: [], base: [] }
  for (let round = 0; round < 300; round++) {
    times.ours.push(await call('app.about'))
    times.base.push(await call('echo'))
  }
  const median = (values) => values.slice(50).sort((a, b) => a - b)[125]
  return { ours: median(times.ours), base: median(times.base) }
})()`

function memoryOf(pids: { pid: number; utilityPid: number | null; interfacePid: number }): Ratio[] {
  if (process.platform !== 'linux') return []
  // A timer that is hardly ever due keeps this process alive while it does nothing, which makes
  // its memory that of Node.js alone.
  const empty = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1e6)'], { stdio: 'ignore' })
  // Blocks this thread for 500 ms, since nothing ever wakes the wait. The child is a process of
  // its own and finishes starting meanwhile.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
  const base = residentBytes(empty.pid)
  empty.kill()
  const processes = { 'The interface process': pids.interfacePid, 'The background owner': pids.pid, 'The brain': pids.utilityPid }
  // Each key above becomes part of a row's name, and the rows share the one base that was read
  // before.
  return Object.entries(processes).map(([name, pid]) => ({ name: `Memory: ${name} / an empty Node.js process`, ours: residentBytes(pid), base }))
}
