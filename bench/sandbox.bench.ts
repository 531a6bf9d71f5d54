/*
 * Runs the command "true" in turn inside the sandbox and in a bare bash, first without and then
 * with network access. Each time covers the start and the end of the process.
 */
import { spawn as spawnProgram } from 'node:child_process'
import { once } from 'node:events'
import { tmpdir } from 'node:os'

import { availability, spawn } from '#platform/sandbox/sandbox.ts'

import { sideBySide, timed, type Ratio } from './ratio.ts'

/** How long the smallest command takes in a sandbox, against the same command without one. */
export async function measure(): Promise<Ratio[]> {
  // Where no sandbox can be had there is nothing to compare, so the list of ratios is empty.
  if (!(await availability()).available) return []
  const rules = { cwd: tmpdir(), writable: [] }
  const bare = (): Promise<number> => timed(() => once(spawnProgram('/bin/bash', ['-c', 'true']), 'close'))
  const confined = await sideBySide(50, () => timed(async () => (await spawn('true', rules)).ended), bare)
  const online = await sideBySide(50, () => timed(async () => (await spawn('true', { ...rules, network: { allow: 'public' } })).ended), bare)
  return [
    { name: 'A command in the sandbox / the same without', ...confined, aim: 5 },
    { name: 'The same with a way to the network', ...online },
  ]
}
