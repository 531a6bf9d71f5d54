import { constants } from 'node:fs'
import { type FileHandle, mkdir, open, readlink, realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import { ExecError } from '../base/execError.ts'
import { errorCode, unlessMissing } from '../base/systemError.ts'

/** A folder held open: what is done at its names is done in it, also when somebody puts a link in its place meanwhile. */
export interface HeldFolder extends AsyncDisposable {
  at(name: string): string
}

const OPEN_FOLDER = constants.O_RDONLY | constants.O_DIRECTORY

/** `path` is real, with all links resolved; it fails when it no longer is. `create` makes what is missing of it. */
export async function holdFolder(path: string, { create = false } = {}): Promise<HeldFolder> {
  if (process.platform !== 'linux') return checkedFolder(path, create)
  const handle = await openFolder(path, create)
  const held = `/proc/self/fd/${handle.fd}`
  if ((await readlink(held)) !== path) {
    await handle.close()
    throw new ExecError('authorization_changed')
  }
  return { at: (name) => `${held}/${name}`, [Symbol.asyncDispose]: () => handle.close() }
}

async function openFolder(path: string, create: boolean): Promise<FileHandle> {
  try {
    return await open(path, OPEN_FOLDER)
  } catch (error) {
    if (!create || errorCode(error) !== 'ENOENT') throw error
  }
  await using parent = await holdFolder(dirname(path), { create })
  await makeFolder(parent.at(basename(path)))
  return openFolder(path, false)
}

/** Other systems have no names for what lies in an open folder, so there is a moment between the check and the use. */
async function checkedFolder(path: string, create: boolean): Promise<HeldFolder> {
  const found = await unlessMissing(realpath(path))
  if (found === undefined && create) {
    await checkedFolder(dirname(path), create)
    await makeFolder(path)
    return checkedFolder(path, false)
  }
  if (found !== path) throw found === undefined ? missing(path) : new ExecError('authorization_changed')
  return { at: (name) => join(path, name), [Symbol.asyncDispose]: async () => {} }
}

async function makeFolder(path: string): Promise<void> {
  await mkdir(path).catch((error: unknown) => {
    if (errorCode(error) !== 'EEXIST') throw error
  })
}

const missing = (path: string): Error => Object.assign(new Error(`No such folder: ${path}`), { code: 'ENOENT' })
