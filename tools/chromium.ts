import { existsSync } from 'node:fs'

import { findChromium } from '../platform/shell/chromium/find.ts'
import { run } from './run.ts'

/** Ends the tool with a sentence for the person when there is no Chromium and none can be installed. */
export async function ensureChromium(): Promise<void> {
  if (!findChromium()) await install()
  if (findChromium()) return
  process.stderr.write('Vesk Bot needs Chromium for its window: install Chromium, Google Chrome or Microsoft Edge, then try again.\n')
  process.exit(1)
}

/** Only where a system package may do it; what goes wrong there has been told by the package manager. */
async function install(): Promise<void> {
  if (process.platform !== 'linux' || process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) return
  try {
    await run('apt-get', ['update', '-qq'])
    await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-core', 'fonts-noto-cjk'])
  } catch {}
}
