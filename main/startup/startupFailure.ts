import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { isNameOf } from '#contract/rpc/tables.ts'
import { resolveLanguage } from '#contract/text/language.ts'
import { createTranslator } from '#contract/text/translator.ts'
import { DATA_DIR_SOCKET_BUDGET_BYTES } from '#contract/wire/descriptor.ts'
import type { Shell, ShellApp } from '#platform/shell/api.ts'

import { dataFolderFault } from './dataFolderFault.ts'
import { waysOut } from './waysOut.ts'

const keys = {
  database_newer_than_app: 'startup.newerData',
  database_unreadable: 'startup.databaseUnreadable',
  background_launch_timeout: 'background.startupTimeout',
  background_not_ready: 'background.startupTimeout',
  background_owner_exited: 'background.startupTimeout',
  background_version_mismatch_stop_old_owner_first: 'background.startupOldVersion',
  background_descriptor_permissions: 'background.startupDataFolderUnsafe',
  background_socket_path_too_long: 'background.startupDataFolderPathTooLong',
  data_folder_full: 'background.startupDataFolderFull',
  data_folder_unwritable: 'background.startupDataFolderUnwritable',
} as const

type FailureKey = (typeof keys)[keyof typeof keys] | 'background.startupFailed'

function failureKey(code: string): FailureKey {
  return isNameOf(keys, code) ? keys[code] : 'background.startupFailed'
}

/** Tells the person why the window can't open, and starts anew when they want to try again. */
export async function showStartupFailure(shell: Shell, failure: string, dataDir: string): Promise<void> {
  const { app, dialogs } = shell
  // Whatever failed first, a disk that takes nothing is behind it.
  const fault = await dataFolderFault(dataDir)
  const code = fault ?? failure
  if (fault) keepElsewhere(app)
  const t = createTranslator(resolveLanguage('system', app.preferredLanguages[0] ?? app.locale))
  const values = { folder: dataDir, logsFolder: join(dataDir, 'gui-logs'), max: DATA_DIR_SOCKET_BUDGET_BYTES }
  const message = t(failureKey(code), values)
  // Where there is no display, this is all that the person sees.
  process.stderr.write(`${message}\n`)
  const ways = waysOut(code, dataDir)
  const choice = await dialogs
    .message({
      title: app.name,
      message,
      kind: 'error',
      buttons: [...ways.map(({ name }) => t(name)), t('background.startupQuit')],
      defaultId: 0,
      cancelId: ways.length,
    })
    .catch(() => ways.length)
  const way = ways[choice]
  way?.prepare?.()
  if (way) app.relaunch()
  app.exit(1)
}

/** The message is a window too, and Chromium shows none without a folder that it can write to. */
function keepElsewhere(app: ShellApp): void {
  try {
    const folder = mkdtempSync(join(tmpdir(), 'vesk-bot-'))
    process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
    app.setDataFolder(folder)
  } catch {
    // Then the text on the terminal has to do.
  }
}
