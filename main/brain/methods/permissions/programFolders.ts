/*
 * Finds the folders in which programs are looked for, from one of three sources, and puts the
 * result through the same filter whichever it was. A source that doesn't fit the system gives no
 * folders and no error.
 */
import { execFile } from 'node:child_process'
import { delimiter, isAbsolute } from 'node:path'
import { promisify } from 'node:util'

import type { PermissionMethods } from '#contract/permissions/methods.ts'
import type { Params, Result } from '#contract/rpc/tables.ts'
import { loginShellPath } from '#platform/base/loginShellPath.ts'

type Source = Params<typeof PermissionMethods, 'permissions.paths.discover'>['source']
type Folders = Result<typeof PermissionMethods, 'permissions.paths.discover'>

const MAX_FOLDERS = 200
const TIMEOUT_MS = 10_000

/** Where programs are looked for by this process, by the person's shell in a terminal, or by what Windows has set. */
export async function programFolders(source: Source, signal: AbortSignal): Promise<Folders> {
  if (source === 'process') return { paths: foldersIn(process.env.PATH ?? ''), source }
  if (source === 'windows') return { paths: process.platform === 'win32' ? foldersIn(await windowsPath(signal)) : [], source }
  const shell = process.env.SHELL ?? '/bin/sh'
  if (process.platform === 'win32') return { paths: [], source }
  // A shell may hang in its start-up files, so the wait ends after ten seconds even if the caller
  // never aborts.
  const path = await loginShellPath(shell, process.env, AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]))
  return { paths: foldersIn(path), source, shell }
}

async function windowsPath(signal: AbortSignal): Promise<string> {
  // Folders of the machine come before those of the user. If one of the two is unset, an empty
  // entry is left, which is filtered out later.
  const script = "[Environment]::GetEnvironmentVariable('Path', 'Machine') + ';' + [Environment]::GetEnvironmentVariable('Path', 'User')"
  const { stdout } = await promisify(execFile)('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script], { signal, timeout: TIMEOUT_MS })
  return stdout.trim()
}

/**
 * A set keeps the first of equal entries and with it the search order:
 * '/tools:relative:/bin:/tools' becomes '/tools' and '/bin'. The cap counts what is left after
 * that.
 */
const foldersIn = (path: string): string[] => [...new Set(path.split(delimiter).filter(isAbsolute))].slice(0, MAX_FOLDERS)
