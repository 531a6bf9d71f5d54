/*
 * Writes a desktop entry that names this application as the handler of its link scheme, then makes
 * it the default through `xdg-mime`. An entry that is already there word for word ends the work
 * early, so a usual start costs one file read. Failures while registering become a warning, and
 * the start of the application goes on.
 */
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { promisify } from 'node:util'

import { writePrivateFile } from '#platform/base/privateFile.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import { desktopEntry } from '../../host/login/autostartFile.ts'
import type { Logger } from '../../log/logger.ts'
import { desktopRegistrationSkipReason } from '../../startup/registrationScope.ts'
import { APP_URL_SCHEME } from './appUrl.ts'

export interface SchemeRegistration {
  readonly platform: NodeJS.Platform
  readonly dev: boolean
  readonly env: NodeJS.ProcessEnv
  /** The launcher. */
  readonly executable: string
  readonly logger: Logger
}

const ENTRY = 'vesk-bot.desktop'

/** Has the desktop give our links to this application, which its menu then shows as well. */
export async function registerAppUrlScheme({ platform, dev, env, executable, logger }: SchemeRegistration): Promise<void> {
  const reason = desktopRegistrationSkipReason({ dev, env })
  if (reason) return logger.info({ module: 'app-url', event: 'register_skipped', reason })
  // On a Mac the application's own description says so.
  if (platform !== 'linux') return
  try {
    const data = env['XDG_DATA_HOME'] ?? ''
    // An empty or relative XDG_DATA_HOME counts as unset and gives way to `~/.local/share`.
    const path = join(isAbsolute(data) ? data : join(homedir(), '.local', 'share'), 'applications', ENTRY)
    const type = `x-scheme-handler/${APP_URL_SCHEME}`
    const entry = desktopEntry(executable, [], ['Categories=Utility;', `MimeType=${type};`], ' %u')
    // A launcher at another path changes the text of the entry, so the registration runs again
    // after a move.
    if (await unlessMissing(readFile(path, 'utf8')) === entry) return
    await writePrivateFile(path, entry)
    // The entry is written first because `xdg-mime` is given just its file name.
    await promisify(execFile)('xdg-mime', ['default', ENTRY, type], { env, timeout: 10_000 })
  } catch {
    logger.warn('veskbot:// link registration unavailable')
  }
}
