import { constants } from 'node:fs'
import { type FileHandle, lstat, open } from 'node:fs/promises'
import { join } from 'node:path'

import { type BackgroundDescriptor, BackgroundDescriptorSchema } from '#contract/wire/descriptor.ts'
import { errorCode, unlessMissing } from '#platform/base/systemError.ts'

import { recordedProcessAlive } from './processes.ts'
import { hasExactMode, isOwn, requireUnix, runtimeFolder, socketPath } from './runtimeFolder.ts'

export const DESCRIPTOR_NAME = 'owner.json'
const MAX_DESCRIPTOR_BYTES = 4096

/**
 * How to reach the running owner. The token in the file is what proves a client to the owner, and the owner to us, so
 * a file that anybody else could have written or read is refused.
 */
export async function readDescriptor(dataDir: string, signal?: AbortSignal): Promise<BackgroundDescriptor> {
  signal?.throwIfAborted()
  requireUnix()
  const folder = await runtimeFolder(dataDir)
  const folderStatus = await lstat(folder)
  if (!folderStatus.isDirectory() || !isOwn(folderStatus) || !hasExactMode(folderStatus, 0o700)) refuse()
  const file = await openItself(join(folder, DESCRIPTOR_NAME))
  try {
    // Asked of the open file: the name may belong to a newer one by now, as the owner replaces it while it runs.
    const status = await file.stat()
    if (!status.isFile() || !isOwn(status) || !hasExactMode(status, 0o600)) refuse()
    const descriptor = parseDescriptor(await readSmall(file))
    if (descriptor.endpoint !== socketPath(folder)) throw new Error('background_endpoint_invalid')
    return descriptor
  } finally {
    await file.close()
  }
}

/** Nothing when no owner has published itself. */
export const findDescriptor = (dataDir: string): Promise<BackgroundDescriptor | undefined> => unlessMissing(readDescriptor(dataDir))

/** Whether the owner has left this record behind: neither it nor the brain that it names is running any more. */
export async function ownerGone(dataDir: string, { pid, utilityPid }: BackgroundDescriptor): Promise<boolean> {
  const status = await unlessMissing(lstat(join(await runtimeFolder(dataDir), DESCRIPTOR_NAME)))
  // An owner that has taken it back is only just ending.
  if (!status || (await recordedProcessAlive(pid, status.mtime))) return false
  return utilityPid === null || !(await recordedProcessAlive(utilityPid, status.mtime))
}

async function openItself(path: string): Promise<FileHandle> {
  try {
    return await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
  } catch (error) {
    if (errorCode(error) === 'ELOOP') refuse()
    throw error
  }
}

function parseDescriptor(text: string): BackgroundDescriptor {
  try {
    return BackgroundDescriptorSchema.parse(JSON.parse(text))
  } catch {
    return refuse()
  }
}

async function readSmall(file: FileHandle): Promise<string> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(MAX_DESCRIPTOR_BYTES + 1), 0, MAX_DESCRIPTOR_BYTES + 1, 0)
  return bytesRead > MAX_DESCRIPTOR_BYTES ? refuse() : buffer.toString('utf8', 0, bytesRead)
}

function refuse(): never {
  throw new Error('background_descriptor_permissions')
}
