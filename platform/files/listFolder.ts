import { lstat, readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
import { holdFolder } from './heldFolder.ts'

export interface FolderEntry {
  /** Relative to the folder that was listed. */
  readonly name: string
  readonly type: 'symlink' | 'directory' | 'file'
  readonly size: number
  readonly modifiedAt: string
}

export interface ListOptions {
  readonly depth: number
  readonly limit: number
  /** Whether a folder below may be looked into. */
  readonly accepts: (name: string) => Promise<boolean>
  readonly signal: AbortSignal
}

/** Far more than anybody wants to see of them. */
const LEFT_OUT = new Set(['.git', 'node_modules'])

/** A folder's entries by name, then those of the folders in it, down to a depth. Links are shown and not followed. */
export async function listFolder(path: string, { depth, limit, accepts, signal }: ListOptions): Promise<{ entries: FolderEntry[]; truncated: boolean }> {
  const entries: FolderEntry[] = []
  const folders = [{ name: '', level: 1 }]
  for (const { name: folder, level } of folders) {
    signal.throwIfAborted()
    if (folder !== '' && (LEFT_OUT.has(basename(folder)) || !(await accepts(folder)))) continue
    const found = await entriesOf(join(path, folder), limit - entries.length).catch((error: unknown) => {
      if (folder === '') throw error
      return { entries: [], truncated: false }
    })
    for (const entry of found.entries) {
      const name = folder === '' ? entry.name : `${folder}/${entry.name}`
      entries.push({ ...entry, name })
      if (entry.type === 'directory' && level < depth) folders.push({ name, level: level + 1 })
    }
    if (found.truncated) return { entries, truncated: true }
  }
  return { entries, truncated: false }
}

async function entriesOf(folder: string, limit: number): Promise<{ entries: FolderEntry[]; truncated: boolean }> {
  await using held = await holdFolder(folder)
  const names = (await readdir(held.at(''))).sort()
  const entries = await Promise.all(names.slice(0, limit).map(async (name): Promise<FolderEntry[]> => {
    const stats = await unlessMissing(lstat(held.at(name)))
    if (!stats) return []
    const type = stats.isSymbolicLink() ? 'symlink' : stats.isDirectory() ? 'directory' : 'file'
    return [{ name, type, size: stats.size, modifiedAt: stats.mtime.toISOString() }]
  }))
  return { entries: entries.flat(), truncated: names.length > limit }
}
