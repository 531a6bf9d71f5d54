import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'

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
  const path = join(env['XDG_CONFIG_HOME'] || join(homedir(), '.config'), 'autostart', 'vesk-bot.desktop')
  return {
    async get() {
      try {
        return !(await readFile(path, 'utf8')).split('\n').some((line) => DISABLED.test(line))
      } catch (error) {
        if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return false
        throw error
      }
    },
    async set(openAtLogin) {
      if (!openAtLogin) return rm(path, { force: true })
      const content = autostartFile(executable)
      await mkdir(dirname(path), { recursive: true })
      await writeFile(path, content, { mode: 0o600 })
    },
  }
}

const DISABLED = /^(?:hidden[ \t]*=[ \t]*true|x-gnome-autostart-enabled[ \t]*=[ \t]*false)[ \t]*$/i

export function autostartFile(executable: string, args: readonly string[] = []): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Vesk Bot',
    `Exec=${[executable, ...args].map(quoted).join(' ')}`,
    'Terminal=false',
    'X-GNOME-Autostart-enabled=true',
    '',
  ].join('\n')
}

/** Escaped twice: as an argument of the command, and then as a text of the file. */
function quoted(argument: string): string {
  if (/[\r\n\0]/.test(argument)) throw new Error('Invalid autostart argument')
  const escaped = argument.replaceAll('%', '%%').replaceAll(/[\\"`$]/g, String.raw`\$&`)
  return `"${escaped}"`.replaceAll('\\', '\\\\')
}
