/*
 * Computes the data folder's path from the given values alone, with the path rules of the given
 * platform and not those of the running one.
 */
import { posix, win32 } from 'node:path'

interface Place {
  platform: string
  env: NodeJS.ProcessEnv
  homedir: string
  dev: boolean
}

/** Where the data folder is to be: neither created nor resolved yet. */
export function resolveDataDir({ platform, env, homedir, dev }: Place): string {
  // Returned as given, so it may be relative. An empty value counts as unset, as it does for
  // `APPDATA` and `XDG_DATA_HOME` below.
  if (env.VESKBOT_DATA_DIR) return env.VESKBOT_DATA_DIR
  const name = dev ? 'Vesk Bot Dev' : 'Vesk Bot'
  switch (platform) {
    case 'darwin':
      return posix.join(homedir, 'Library', 'Application Support', name)
    case 'win32':
      return win32.join(env.APPDATA || win32.join(homedir, 'AppData', 'Roaming'), name)
    case 'linux':
      return posix.join(env.XDG_DATA_HOME || posix.join(homedir, '.local', 'share'), dev ? 'vesk-bot-dev' : 'vesk-bot')
    default:
      throw new Error(`Unsupported platform: ${platform}`)
  }
}
