import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { unlessMissing } from '#platform/base/systemError.ts'

import { autostartFile, autostartFolder, isAutostartEnabled } from './autostartFile.ts'

/** The system's list of what starts at login, as far as it concerns this application. */
export interface LoginItemStore {
  get(): Promise<boolean>
  set(openAtLogin: boolean): Promise<void>
}

export function loginItemStore(platform: NodeJS.Platform, executable: string, env: NodeJS.ProcessEnv): LoginItemStore {
  if (platform === 'linux') return autostartStore(executable, env)
  const unsupported = (): Promise<never> => Promise.reject(new Error('Login items are unsupported on this platform'))
  return { get: unsupported, set: unsupported }
}

function autostartStore(executable: string, env: NodeJS.ProcessEnv): LoginItemStore {
  const path = join(autostartFolder(env), 'vesk-bot.desktop')
  return {
    async get() {
      const content = await unlessMissing(readFile(path, 'utf8'))
      return content !== undefined && isAutostartEnabled(content)
    },
    async set(openAtLogin) {
      if (!openAtLogin) return rm(path, { force: true })
      const content = autostartFile(executable)
      await mkdir(dirname(path), { recursive: true })
      await writeFile(path, content, { mode: 0o600 })
    },
  }
}
