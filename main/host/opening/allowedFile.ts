import { realpath, stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { isInside } from '#platform/base/isInside.ts'
import { errorCode } from '#platform/base/systemError.ts'

const UNREACHABLE = new Set(['ENOENT', 'ENOTDIR', 'EACCES', 'EPERM', 'ELOOP'])

/** The real path of a file inside one of the roots; links are followed before it is judged. Folders count only when asked for. */
export async function allowedFile(path: string, roots: readonly string[], { folders = false } = {}): Promise<string> {
  for (const given of [path, ...roots]) requireValid(given)
  const [file, ...folderRoots] = await Promise.all([canonicalPath(path), ...roots.map(availableRoot)])
  if (!folderRoots.some((root) => root !== undefined && isInside(root, file))) throw refusal('path_not_allowed')
  const stats = await stat(file)
  if (!stats.isFile() && !(folders && stats.isDirectory())) throw refusal('path_not_allowed')
  return file
}

/** The folder that a person chose. On Windows it stays as they chose it, where a drive letter may stand for a long path. */
export async function selectedFolder(path: string, preserve = false): Promise<string> {
  requireValid(path)
  const folder = await canonicalPath(path)
  if (!(await stat(folder)).isDirectory()) throw refusal('invalid_folder')
  return preserve && process.platform === 'win32' ? path : folder
}

/** Nothing for a root that isn't there now: the others still count. */
async function availableRoot(root: string): Promise<string | undefined> {
  try {
    return await selectedFolder(root)
  } catch (error) {
    if (error instanceof RpcError) return undefined
    throw error
  }
}

function requireValid(path: string): void {
  if (!isAbsolute(path) || /[\0\r\n]/.test(path)) throw refusal('invalid_path')
}

async function canonicalPath(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    throw UNREACHABLE.has(errorCode(error) ?? '') ? refusal('path_unavailable') : error
  }
}

const refusal = (reason: string): RpcError => new RpcError(RpcErrorCodes.invalidParams, reason)
