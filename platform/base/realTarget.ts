import { readlink, realpath } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'

import { errorCode, unlessMissing } from './systemError.ts'

const MAX_LINKS = 40

/** Where an absolute path leads once all links are followed, also when the file or the folders around it don't exist yet. */
export async function realTarget(path: string): Promise<string> {
  let current = resolve(path)
  let missing = ''
  for (let links = 0; links <= MAX_LINKS;) {
    const found = await unlessMissing(realpath(current))
    if (found !== undefined) return join(found, missing)
    const target = await linkTarget(current)
    if (target === undefined) {
      missing = join(basename(current), missing)
      current = dirname(current)
    } else {
      // Whoever writes to a link that leads nowhere creates what it names.
      current = resolve(await realpath(dirname(current)), target)
      links++
    }
  }
  throw Object.assign(new Error('Too many links'), { code: 'ELOOP' })
}

async function linkTarget(path: string): Promise<string | undefined> {
  try {
    return await readlink(path)
  } catch (error) {
    if (errorCode(error) === 'ENOENT' || errorCode(error) === 'EINVAL') return undefined
    throw error
  }
}
