/*
 * Keeps the start at login as one file: a desktop entry on Linux, a launch agent on macOS. Nothing
 * is remembered between calls, so `get` after `set` tells what is really on disk, which LoginItem
 * relies on. Turning it off removes the file, and succeeds as well when there is none.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'

import { writePrivateFile } from '#platform/base/privateFile.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import { autostartFile, autostartFolder, isAutostartEnabled } from './autostartFile.ts'
import { agentFile } from './launchAgentFile.ts'

/** The system's list of what starts at login, as far as it concerns this application. */
export interface LoginItemStore {
  get(): Promise<boolean>
  set(openAtLogin: boolean): Promise<void>
}

export function loginItemStore(platform: NodeJS.Platform, executable: string, env: NodeJS.ProcessEnv): LoginItemStore {
  if (platform === 'linux') return autostartStore(executable, env)
  if (platform === 'darwin') return launchAgentStore(executable, env)
  // Rejects only when called, so a store can be made on any platform and LoginItem handles this
  // like a failed file access.
  const unsupported = (): Promise<never> => Promise.reject(new Error('Login items are unsupported on this platform'))
  return { get: unsupported, set: unsupported }
}

function autostartStore(executable: string, env: NodeJS.ProcessEnv): LoginItemStore {
  const path = join(autostartFolder(env), 'vesk-bot.desktop')
  return {
    async get() {
      const content = await unlessMissing(readFile(path, 'utf8'))
      // The file may be there and yet hold a line that switches it off.
      return content !== undefined && isAutostartEnabled(content)
    },
    async set(openAtLogin) {
      if (!openAtLogin) return rm(path, { force: true })
      // Built before the disk is touched: a path with a line break throws here and leaves the old
      // file as it was.
      const content = autostartFile(executable)
      await mkdir(dirname(path), { recursive: true })
      await writeFile(path, content, { mode: 0o600 })
    },
  }
}

const AGENT = 'app.veskbot.desktop.login'

/** Read by the system at the next login, so that nothing has to be told now. */
function launchAgentStore(executable: string, env: NodeJS.ProcessEnv): LoginItemStore {
  // `||` also passes over an empty HOME, which would make the path relative.
  const path = join(env['HOME'] || homedir(), 'Library', 'LaunchAgents', `${AGENT}.plist`)
  return {
    get: async () => (await unlessMissing(readFile(path, 'utf8'))) !== undefined,
    set: (openAtLogin) => (openAtLogin ? writePrivateFile(path, agentFile(AGENT, [executable])) : rm(path, { force: true })),
  }
}
