import { existsSync } from 'node:fs'

import { findChromium } from '../platform/shell/chromium/find.ts'
import { run } from './run.ts'

/** Installs Chromium where a system package may do it, else says in one sentence what the person has to install. */
export async function ensureChromium(): Promise<void> {
  if (findChromium()) return
  if (process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    await run('apt-get', ['update', '-qq'])
    await run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-core', 'fonts-noto-cjk'])
    return
  }
  throw new Error('Vesk Bot shows its window with Chromium: install Chromium or Google Chrome, then run this again.')
}
