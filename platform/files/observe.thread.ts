import { lstatSync, readdirSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

import { serveThread } from '../base/thread.ts'
import { LEFT_OUT } from './leftOut.ts'

export interface ObservedVersion {
  readonly mode: number
  readonly bytes: Uint8Array
}

/** A version is left out where there was no file, and where it was too much to keep. */
export interface ObservedChange {
  readonly path: string
  readonly kind: 'add' | 'modify' | 'delete'
  readonly before?: ObservedVersion | undefined
  readonly after?: ObservedVersion | undefined
}

export interface Beginning {
  /** Whose work it is. */
  readonly id: string
  readonly folders: readonly string[]
  /** Files and folders that the work names, whose contents are kept first. */
  readonly named: readonly string[]
  /** When the work begins, even if nobody has looked by then. */
  readonly startsAt: number
}

interface KeptFile extends ObservedVersion {
  readonly stamp: string
  readonly changedAt: number
}

/** Folders as they were before the work that goes on in them. */
interface Sight {
  readonly folders: readonly string[]
  /** The names of the files in each folder below. */
  names: Map<string, ReadonlySet<string>>
  readonly kept: Map<string, KeptFile>
  since: number
  isWhole: boolean
  open: number
}

const MAX_FILES = 300_000
const MAX_CHANGES = 2000
const MAX_KEPT = 24 * 1024 * 1024
const MAX_KEPT_FILE = 4 * 1024 * 1024
/** Nobody waits longer than this for contents to be kept. */
const MAX_READ_MS = 150
/** The clock of the file system is a little behind. */
const CLOCK_MS = 20

const sights = new Map<string, Sight>()

/** Looks at the folders before something works in them. Without this, nobody could tell later what is gone. */
function begin({ id, folders, named, startsAt }: Beginning): void {
  const last = sights.get(id)
  if (last && last.open > 0) {
    last.open++
    return
  }
  const sight: Sight = { folders, names: new Map(), kept: new Map(), since: Math.min(Date.now(), startsAt) - CLOCK_MS, isWhole: true, open: 1 }
  const deadline = Date.now() + MAX_READ_MS
  let room = MAX_KEPT
  const keep = (path: string): boolean => {
    const file = sight.kept.has(path) ? undefined : readFile(path, room, last?.kept.get(path))
    if (file && file.changedAt < startsAt) sight.kept.set(path, file)
    room -= file?.bytes.length ?? 0
    return room > 0 && Date.now() < deadline
  }
  for (const path of named) eachFolder(path, (folder, names) => names.every((name) => keep(join(folder, name))))
  let hasRoom = true
  for (const root of folders) {
    sight.isWhole &&= eachFolder(root, (folder, names) => {
      sight.names.set(folder, new Set(names))
      hasRoom &&= names.every((name) => keep(join(folder, name)))
      return true
    })
  }
  sights.set(id, sight)
}

/** What has changed since, or since another work beside it told of its changes. */
function end({ id }: { readonly id: string }): ObservedChange[] {
  const sight = sights.get(id)
  if (sight) sight.open--
  return look({ id })
}

/** The same of work that goes on. */
function look({ id }: { readonly id: string }): ObservedChange[] {
  const sight = sights.get(id)
  if (!sight) return []
  const { names: earlier, kept, since } = sight
  sight.since = Date.now() - CLOCK_MS
  sight.names = new Map()
  const changes: ObservedChange[] = []
  const gone = new Map(earlier)
  let room = MAX_KEPT
  const remove = (folder: string, name: string): void => {
    const path = join(folder, name)
    changes.push({ path, kind: 'delete', before: kept.get(path) })
    kept.delete(path)
  }
  const compare = (folder: string, name: string, isKnown: boolean): void => {
    const path = join(folder, name)
    const stats = lstatSync(path, { throwIfNoEntry: false })
    if (!stats || (isKnown && stats.ctimeMs < since)) return
    const before = kept.get(path)
    const after = readFile(path, room)
    if (before && after && before.mode === after.mode && Buffer.compare(before.bytes, after.bytes) === 0) return
    room -= after?.bytes.length ?? 0
    changes.push({ path, kind: isKnown ? 'modify' : 'add', before, after })
    if (after) kept.set(path, after)
    else kept.delete(path)
  }
  let isWhole = true
  for (const root of sight.folders) {
    isWhole &&= eachFolder(root, (folder, names) => {
      const known = earlier.get(folder)
      gone.delete(folder)
      for (const name of names) compare(folder, name, known ? known.has(name) : !sight.isWhole)
      const present = new Set(names)
      sight.names.set(folder, present)
      for (const name of known ?? []) if (!present.has(name)) remove(folder, name)
      return changes.length < MAX_CHANGES
    })
  }
  if (isWhole) for (const [folder, names] of gone) for (const name of names) remove(folder, name)
  sight.isWhole = isWhole
  return changes.slice(0, MAX_CHANGES)
}

/** From now on only the names of what changes are wanted. */
function forgetContents({ id }: { readonly id: string }): void {
  sights.get(id)?.kept.clear()
}

/** Nobody will work under this id again. */
function forget({ id }: { readonly id: string }): void {
  sights.delete(id)
}

/** Calls `take` with the files of each folder until it has had enough; whether it saw all of them. */
function eachFolder(root: string, take: (folder: string, files: readonly string[]) => boolean): boolean {
  const folders = [root]
  let count = 0
  for (const folder of folders) {
    const files: string[] = []
    try {
      for (const entry of readdirSync(folder, { withFileTypes: true })) {
        if (entry.isFile()) files.push(entry.name)
        else if (entry.isDirectory() && !LEFT_OUT.has(entry.name)) folders.push(join(folder, entry.name))
      }
    } catch {
      // What is named may be a file, or not be there.
      if (folder === root) return take(dirname(root), [basename(root)])
    }
    count += files.length
    if (!take(folder, files) || count > MAX_FILES) return false
  }
  return true
}

/** Nothing for what is no file or too large. One that is as it was isn't read again. */
function readFile(path: string, room: number, last?: KeptFile): KeptFile | undefined {
  try {
    const stats = lstatSync(path)
    if (!stats.isFile() || stats.size > Math.min(room, MAX_KEPT_FILE)) return undefined
    const stamp = [stats.ino, stats.size, stats.mtimeMs, stats.ctimeMs].join(':')
    return last?.stamp === stamp ? last : { stamp, changedAt: stats.ctimeMs, mode: stats.mode & 0o777, bytes: readFileSync(path) }
  } catch {
    return undefined
  }
}

export const observing = serveThread({ begin, look, end, forgetContents, forget })
