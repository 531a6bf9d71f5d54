import { spawn } from 'node:child_process'

import { desktopLaunchEnvironment } from '../startup/registrationScope.ts'

/** Starts an interface on the same data folder; like the owner, it outlives whoever started it. */
export function spawnInterface(options: { dataDir: string; dev: boolean; originalEnv: NodeJS.ProcessEnv; failed: () => void }): void {
  const { dataDir, dev, originalEnv, failed } = options
  const env = desktopLaunchEnvironment({ dev, env: originalEnv }, dataDir)
  spawn(process.execPath, process.argv.slice(1, 2), { detached: true, stdio: 'ignore', env }).once('error', failed).unref()
}
