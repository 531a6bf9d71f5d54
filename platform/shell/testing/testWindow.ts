import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Shell, WindowOptions } from '../api.ts'
import { createShell } from '../shell.ts'

export interface TestShell {
  shell: Shell
  /** The application's data folder. */
  folder: string
  /** A window whose page and bridge are given as text. */
  openWindow(html: string, bridge?: Partial<WindowOptions['bridge']>): ReturnType<Shell['createWindow']>
  dispose(): Promise<void>
}

/** A shell with a folder of its own and windows that are not shown. */
export function createTestShell(html = ''): TestShell {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'))
  writeFileSync(join(folder, 'index.html'), html)
  const shell = createShell({ name: 'Fixture', version: '1', packaged: false, executable: process.execPath, headless: true })
  shell.app.setDataFolder(folder)
  // Else the last window would take the test's process with it.
  shell.app.onAllWindowsClosed(() => {})
  return {
    shell,
    folder,
    openWindow(html, bridge) {
      writeFileSync(join(folder, 'index.html'), html)
      return shell.createWindow({
        title: 'Fixture',
        width: 1280,
        height: 800,
        backgroundColor: '#ffffff',
        pages: folder,
        bridge: { page: '', privileged: '', argv: [], ...bridge },
      })
    },
    async dispose() {
      await shell.dispose()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
