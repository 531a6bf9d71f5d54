import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { basename, dirname } from 'node:path'

import { ExecError } from '../base/execError.ts'
import { errorCode } from '../base/systemError.ts'
import { type HeldFolder, holdFolder } from './heldFolder.ts'

// Opening a pipe would wait for somebody at its other end.
const READ = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)

/** Opens a plain file at its real path for reading; it fails when a link has come into its way. */
export async function openFile(path: string): Promise<FileHandle> {
  await using folder = await holdFolder(dirname(path))
  return await openIn(folder, basename(path))
}

export async function openIn(folder: HeldFolder, name: string): Promise<FileHandle> {
  const handle = await open(folder.at(name), READ).catch((error: unknown) => {
    throw errorCode(error) === 'ELOOP' ? new ExecError('authorization_changed') : error
  })
  const stats = await handle.stat()
  if (stats.isFile()) return handle
  await handle.close()
  // Reading from a device or a pipe might never end.
  throw Object.assign(new Error('This is not a file.'), { code: stats.isDirectory() ? 'EISDIR' : 'EINVAL' })
}

/** Changes with every write to the file, and when another one takes its place. */
export async function stampOf(handle: FileHandle): Promise<string> {
  const { dev, ino, size, mtimeNs } = await handle.stat({ bigint: true })
  return [dev, ino, size, mtimeNs].join(':')
}
