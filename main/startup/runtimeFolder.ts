import type { Stats } from 'node:fs'
import { chmod, lstat, mkdir, realpath } from 'node:fs/promises'
import { join } from 'node:path'

import { RUNTIME_FOLDER, SOCKET_NAME, SOCKET_PATH_MAX_BYTES } from '#contract/wire/descriptor.ts'
import { errorCode } from '#platform/base/systemError.ts'

/** The private folder in which an owner publishes how to reach it. */
export async function runtimeFolder(dataDir: string): Promise<string> {
  return join(await realpath(dataDir), RUNTIME_FOLDER)
}

/** Gives the folder's path, after creating it when it is missing. */
export async function secureDirectory(dataDir: string): Promise<string> {
  requireUnix()
  const folder = await runtimeFolder(dataDir)
  try {
    await mkdir(folder, { mode: 0o700 })
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error
  }
  const status = await lstat(folder)
  if (!status.isDirectory() || !isOwn(status) || grantsOthers(status)) throw new Error('background_runtime_permissions')
  // Below a folder that hands its group on, a new one has another mode, which those who look for the owner refuse.
  if (!hasExactMode(status, 0o700)) await chmod(folder, 0o700)
  return folder
}

export function socketPath(folder: string): string {
  const path = join(folder, SOCKET_NAME)
  // The system would cut a longer one off without a word.
  if (Buffer.byteLength(path) > SOCKET_PATH_MAX_BYTES) throw new Error('background_socket_path_too_long')
  return path
}

export async function assertBackgroundSocketFits(dataDir: string): Promise<void> {
  socketPath(await runtimeFolder(dataDir))
}

/** On Windows, modes prove nothing: there, folder, file and listener need a verifier that reads access lists. */
export function requireUnix(): void {
  if (process.platform === 'win32') throw new Error('background_windows_verifier_required')
}

export const isOwn = (status: Stats): boolean => status.uid === process.getuid?.()

export const grantsOthers = (status: Stats): boolean => (status.mode & 0o077) !== 0

/** Set-id and sticky bits count. */
export const hasExactMode = (status: Stats, mode: number): boolean => (status.mode & 0o7777) === mode
