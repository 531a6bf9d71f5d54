import { createHash } from 'node:crypto'
import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

import type { Result } from '#contract/rpc/tables.ts'
import { type GroupFileMethods, GroupRelativePathSchema } from '#contract/groups/fileMethods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'

type Listing = Result<typeof GroupFileMethods, 'groups.files.list'>
type Entry = Listing['entries'][number]

/** Nobody looks through more, and a page has to be put together in a moment. */
const MAX_ENTRIES = 20_000

/** A folder of a group, by its real path. */
export interface Root {
  readonly path: string
  /** Another one once another folder takes its place. */
  readonly token: string
}

export async function openRoot(path: string): Promise<Root> {
  const real = await realTarget(path)
  const { dev, ino } = await stat(real, { bigint: true }).catch(() => refuse('group_files_unavailable'))
  return { path: real, token: createHash('sha256').update(JSON.stringify([real, `${dev}`, `${ino}`])).digest('hex') }
}

/** The real path of something below the root; a link may lead nowhere else. */
export async function pathWithin(root: Root, path: string): Promise<string> {
  const target = await realTarget(join(root.path, path))
  return isInside(root.path, target) ? target : refuse('group_files_unavailable')
}

/** A page of what a folder holds, folders first. Names that no page could ask for are left out. */
export async function listFolder(root: Root, path: string, { cursor, limit }: { cursor?: string | undefined; limit: number }, signal: AbortSignal): Promise<Listing> {
  const folder = await pathWithin(root, path)
  const found = await readdir(folder, { withFileTypes: true }).catch(() => refuse('group_files_unavailable'))
  signal.throwIfAborted()
  const usable = found.slice(0, MAX_ENTRIES).flatMap((entry) => {
    const below = path === '' ? entry.name : `${path}/${entry.name}`
    return GroupRelativePathSchema.safeParse(below).success ? [{ entry, path: below, key: keyOf(entry) }] : []
  }).sort((a, b) => (a.key < b.key ? -1 : 1))
  const start = cursor === undefined ? 0 : usable.findIndex(({ key }) => key > cursor)
  const page = start === -1 ? [] : usable.slice(start, start + limit)
  const entries = await Promise.all(page.map(async ({ entry, path: below }): Promise<Entry> => ({ name: entry.name, path: below, kind: await kindOf(root, entry, below) })))
  const last = page.at(-1)?.key
  const hasMore = last !== undefined && start + limit < usable.length
  return { entries, rootToken: root.token, truncated: usable.length < found.length, ...(hasMore && { cursor: last }) }
}

/** Its order is that of the list. */
const keyOf = (entry: Dirent): string => `${entry.isDirectory() ? 0 : 1}${entry.name}`

async function kindOf(root: Root, entry: Dirent, path: string): Promise<Entry['kind']> {
  if (entry.isFile()) return 'file'
  if (entry.isDirectory()) return 'directory'
  if (!entry.isSymbolicLink()) return 'blocked'
  const target = await pathWithin(root, path).then((found) => stat(found)).catch(() => undefined)
  return target?.isFile() ? 'file' : target?.isDirectory() ? 'directory' : 'blocked'
}

export function refuse(reason: 'group_files_unavailable' | 'group_files_changed'): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
