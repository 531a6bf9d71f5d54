/*
 * Loads a tiny page in a headless Chromium with a throwaway profile and looks for its text in the
 * printed document.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { findChromium } from '#platform/shell/chromium/find.ts'

const TIMEOUT_MS = 30_000

/** Fails when Chromium can't show a page in its own sandbox. */
export async function probeChromiumSandbox(): Promise<void> {
  const chromium = findChromium()
  if (!chromium) throw new Error('Chromium is not installed')
  const profile = await mkdtemp(join(tmpdir(), 'sandbox-probe-'))
  try {
    const switches = ['--headless=new', '--disable-gpu', '--disable-setuid-sandbox', '--no-first-run', `--user-data-dir=${profile}`, '--dump-dom']
    // A failed exit or the timeout rejects here, before the text is looked at. SIGKILL can't be
    // ignored by a hanging browser.
    const { stdout } = await promisify(execFile)(chromium, [...switches, 'data:text/html,<p>shown'], { timeout: TIMEOUT_MS, killSignal: 'SIGKILL' })
    if (!stdout.includes('shown')) throw new Error('The page was not shown')
  } finally {
    // Retries help when the folder is still busy or being filled.
    await rm(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}
