import { join } from 'node:path'

import type { Shell } from '#platform/shell/api.ts'
import { untilAborted } from '#platform/base/wait.ts'

import type { Logger } from '../log/logger.ts'
import type { OwnerPrelaunch } from '../startup/prelaunchOwner.ts'
import type { EarlyWindow } from './earlyWindow.ts'
import { InterfaceClient } from './interfaceClient.ts'

export interface GuiClientOptions {
  shell: Shell
  dataDir: string
  dataDirDisplayPath?: string
  /** The folder of the processes' code. */
  outputDir: string
  /** The application's version and its build, joined by a colon. */
  version: string
  dev: boolean
  /** The environment this process started with. */
  originalEnv: NodeJS.ProcessEnv
  logger: Logger
  prelaunch?: OwnerPrelaunch
  early: EarlyWindow
  /** Where asking the system takes a while, this waits for it. */
  systemLocale: Promise<string>
}

/** Runs the interface behind its window. Fails when no owner can be had; a person who quits before is obeyed. */
export async function startGuiClient(options: GuiClientOptions): Promise<void> {
  const { shell, outputDir, prelaunch, early } = options
  const startup = new AbortController()
  let client: InterfaceClient | undefined
  const allowQuits = shell.app.onQuitRequest((request) => {
    if (client?.mayEnd) return
    request.cancel()
    if (client?.started) client.exit()
    else startup.abort()
  })

  try {
    const locale = await untilAborted(options.systemLocale, startup.signal)
    client = new InterfaceClient({ ...options, locale, startup: startup.signal, appDir: join(outputDir, '..', '..') })
    await client.start()
  } catch (error) {
    early.window.destroy()
    allowQuits()
    if (!startup.signal.aborted) throw error
    prelaunch?.dispose()
    shell.app.quit()
  }
}
