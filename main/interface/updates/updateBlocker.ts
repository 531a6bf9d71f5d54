import { execFile } from 'node:child_process'
import { access, constants } from 'node:fs/promises'
import { dirname } from 'node:path'
import { promisify } from 'node:util'

import type { DesktopUpdateReason } from '#contract/desktop/updates.ts'

export interface Build {
  packaged: boolean
  platform: NodeJS.Platform
  executable: string
  /** The image that the program runs from, where it is one. */
  image: string | undefined
}

const SYSTEM_PATH = '/usr/bin:/bin:/usr/sbin:/sbin'
const run = promisify(execFile)

/** Why this build can't replace itself, if it can't. */
export async function updateBlocker({ packaged, platform, executable, image }: Build): Promise<DesktopUpdateReason | undefined> {
  if (!packaged) return 'dev'
  if (platform === 'linux') {
    if (image) return undefined
    return (await installedFromDeb(executable)) ? 'linux_deb' : 'linux_format'
  }
  if (platform !== 'darwin') return undefined
  const bundle = /^.*?\.app(?=\/)/.exec(executable)?.[0]
  if (!bundle || bundle.startsWith('/Volumes/') || bundle.includes('/AppTranslocation/')) return 'mac_location'
  const writable = await Promise.all([dirname(bundle), bundle].map(isWritable))
  if (writable.includes(false)) return 'mac_location'
  return (await stableSignature(bundle)) ? undefined : 'mac_unsigned'
}

const isWritable = (path: string): Promise<boolean> => access(path, constants.W_OK).then(() => true, () => false)

const installedFromDeb = (executable: string): Promise<boolean> =>
  run('dpkg-query', ['--search', '--', executable], { timeout: 10_000, env: { PATH: SYSTEM_PATH } }).then(() => true, () => false)

/** Whether the bundle is signed by somebody, so that the system can tell that its successor comes from the same hand. */
async function stableSignature(bundle: string): Promise<boolean> {
  const options = { timeout: 10_000, maxBuffer: 256 * 1024, env: { PATH: SYSTEM_PATH } }
  try {
    const { stderr } = await run('/usr/bin/codesign', ['--display', '--verbose=2', bundle], options)
    return /^Authority=/m.test(stderr) && !/^Signature=adhoc$/m.test(stderr)
  } catch {
    return false
  }
}
