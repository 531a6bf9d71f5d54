import { existsSync } from 'node:fs'

import { run } from './run.ts'

/** Only where a system package may do it; what goes wrong there has been told by the package manager. */
export async function aptInstall(packages: readonly string[]): Promise<void> {
  if (process.platform !== 'linux' || process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return
  try {
    await run('apt-get', ['update', '-qq'])
    await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages])
  } catch {}
}
