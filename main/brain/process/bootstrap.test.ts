/*
 * Starts real child processes and checks that a brain ends with code 1 when its first messages are
 * wrong. The cases run at the same time and share one data folder, which is removed after the
 * last.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, expect, test } from 'vitest'

import type { BrainBootstrap } from '#contract/brain/bootstrap.ts'
import type { ShellChild } from '#platform/shell/api.ts'
import { forkChild } from '#platform/shell/child/fork.ts'
import { createChannel } from '#platform/shell/ports/port.ts'

const dataDir = mkdtempSync(join(tmpdir(), 'brain-'))
afterAll(() => rmSync(dataDir, { recursive: true, force: true }))

const bootstrap: BrainBootstrap = { dataDir, resourcesDir: dataDir, version: '1', platform: 'linux', dev: false }
/**
 * Five ports are the full set; the first case sends four.
 */
const ports = (count = 5) => Array.from({ length: count }, () => createChannel()[1])

test.concurrent.each<[why: string, speak: (child: ShellChild) => void]>([
  ['a port is missing', (child) => child.post(bootstrap, ports(4))],
  ['the bootstrap has an unknown field', (child) => child.post({ ...bootstrap, extra: 1 }, ports())],
  ['it was prepared for another version', (child) => {
    child.post({ type: 'prepare', dataDir, version: '2' })
    child.post(bootstrap, ports())
  }],
  ['it is told too much before it can listen', (child) => {
    child.post(bootstrap, ports())
    // 64 messages may wait behind the bootstrap, so the 65th is the one that ends the process.
    for (let count = 0; count < 65; count++) child.post({ type: 'routines-resume' })
  }],
])('a brain does not start when %s', async (_, speak) => {
  const child = forkChild({ entry: join(import.meta.dirname, '../../host/fixtures/brain.ts'), env: {}, name: 'Brain' })
  // Set up before anything is sent, so that a quick exit isn't missed.
  const exit = new Promise((resolve) => child.onExit(resolve))
  speak(child)
  expect(await exit).toBe(1)
})
