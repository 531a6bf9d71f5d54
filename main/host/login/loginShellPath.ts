/*
 * Learns the folders of the person's PATH in two ways: at once from a JSON file in the data
 * folder, or slowly by running the login shell. TerminalPath starts with the first, asks the
 * second later and writes back what changed. Both drop entries that aren't absolute paths of
 * existing folders, and neither lets a failure through to the caller.
 */
import { readFileSync, statSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'

import { loginShellPath } from '#platform/base/loginShellPath.ts'
import { writePrivateFile } from '#platform/base/privateFile.ts'

const MAX_ENTRIES = 256
const MAX_ENTRY_LENGTH = 4096

const cacheFile = (dataDir: string): string => join(dataDir, 'cache', 'terminal-path.json')

/** The folders found last time; none on any failure. Read synchronously: the first brain starts with it. */
export function readCachedLoginShellPath(dataDir: string, platform: NodeJS.Platform): string[] {
  if (platform === 'win32') return []
  try {
    const content: unknown = JSON.parse(readFileSync(cacheFile(dataDir), 'utf8'))
    const path: unknown = typeof content === 'object' && content && 'path' in content ? content.path : undefined
    // The file could hold any JSON, so its shape is checked before use.
    if (!Array.isArray(path) || path.length > MAX_ENTRIES) return []
    // The text is checked first, so the disk is asked only about usable paths. A folder may have
    // gone since the list was written.
    return path.filter((entry) => typeof entry === 'string').filter((entry) => isUsable(entry) && isFolderNow(entry))
  } catch {
    return []
  }
}

function isFolderNow(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

export async function writeCachedLoginShellPath(dataDir: string, path: readonly string[]): Promise<void> {
  await writePrivateFile(cacheFile(dataDir), JSON.stringify({ path }))
}

/** The folders of PATH as the person's login shell builds it, or undefined when that can't be learnt. */
export async function readLoginShellPath(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  signal: AbortSignal,
): Promise<string[] | undefined> {
  if (platform === 'win32') return undefined
  try {
    // Without this `await`, a rejection would pass by the `catch` and reach the caller.
    return await foldersOf(await loginShellPath(shellFor(platform, env), env, signal))
  } catch {
    return undefined
  }
}

async function foldersOf(path: string): Promise<string[] | undefined> {
  // A Set keeps the first of equal entries, so the search order stays: `/a:b::/c:/a` gives `/a`,
  // `/c`.
  const candidates = [...new Set(path.split(':'))].filter(isUsable)
  const exists = await Promise.all(candidates.map(isFolder))
  const folders = candidates.filter((_, index) => exists[index])
  // Missing folders don't count towards the limit. A longer list would be refused when read from
  // the cache.
  return folders.length > MAX_ENTRIES ? undefined : folders
}

const isUsable = (entry: string): boolean => isAbsolute(entry) && entry.length <= MAX_ENTRY_LENGTH && !/[\0\r\n]/.test(entry)

const isFolder = async (path: string): Promise<boolean> => {
  try {
    return (await stat(path)).isDirectory()
  } catch {
    return false
  }
}

function shellFor(platform: NodeJS.Platform, { SHELL }: NodeJS.ProcessEnv): string {
  // Any other shell, such as fish, gives way to the platform's usual one.
  if (SHELL === '/bin/zsh' || SHELL === '/bin/bash') return SHELL
  return platform === 'darwin' ? '/bin/zsh' : '/bin/bash'
}
