import { type Dirent } from 'node:fs'
import { type FileHandle, readdir, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'

import type { EditableFile, SkillPackageFile } from '#contract/skills/package.ts'
import { openFile } from '#platform/files/openFile.ts'

import { refusal } from './refusal.ts'

export interface FoundFile {
  /** From the folder on, with slashes. */
  readonly path: string
  readonly bytes: number
  /** A link, a pipe or the like: no file that could be copied. */
  readonly isSpecial: boolean
}

/** Everything below a folder but other folders, those nearest to it first. Fails with more than `limit`. */
export async function filesBelow(folder: string, limit: number, leavesOut: (entry: Dirent) => boolean = () => false): Promise<FoundFile[]> {
  const files: FoundFile[] = []
  const folders = ['']
  for (const parent of folders) {
    const entries = (await readdir(join(folder, parent), { withFileTypes: true })).filter((entry) => !leavesOut(entry))
    for (const entry of entries.toSorted((a, b) => (a.name < b.name ? -1 : 1))) {
      const path = parent === '' ? entry.name : `${parent}/${entry.name}`
      if (entry.isDirectory()) folders.push(path)
      else files.push({ path, bytes: entry.isFile() ? (await stat(join(folder, path))).size : 0, isSpecial: !entry.isFile() })
    }
    if (files.length > limit || folders.length > limit) throw new RangeError('Too many files')
  }
  return files
}

const SCRIPTS: ReadonlySet<string> = new Set([
  '.sh', '.bash', '.zsh', '.fish', '.py', '.js', '.mjs', '.cjs', '.ts', '.rb', '.pl', '.php', '.lua', '.r', '.ps1', '.psm1', '.bat', '.cmd', '.vbs', '.applescript',
  '.exe', '.com', '.msi', '.dll', '.so', '.dylib', '.jar', '.wasm',
])
/** How programs begin: Linux, Windows, macOS in four forms, and whatever names its own interpreter. */
const PROGRAMS = ['7f454c46', '4d5a', 'feedface', 'feedfacf', 'cefaedfe', 'cffaedfe', 'cafebabe', '2321']
const LOOKED_AT = 8192

const hasScriptName = (path: string): boolean => SCRIPTS.has(extname(path).toLowerCase())

/** As far as a file's name tells. */
export const namedFile = ({ path, bytes }: FoundFile): SkillPackageFile => ({ path, bytes, script: hasScriptName(path) })

/** As far as its first bytes tell. */
export async function lookedInto(folder: string, file: FoundFile): Promise<EditableFile> {
  await using handle = await openFile(join(folder, file.path))
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(Math.min(LOOKED_AT, file.bytes)), 0, undefined, 0)
  const start = buffer.subarray(0, bytesRead)
  const hex = start.subarray(0, 4).toString('hex')
  return {
    path: file.path,
    bytes: file.bytes,
    script: hasScriptName(file.path) || PROGRAMS.some((mark) => hex.startsWith(mark)),
    text: decoded(start, bytesRead === file.bytes) !== null,
  }
}

/** One of the files that were listed, and no other. */
export async function readListed({ folder, files }: { folder: string; files: readonly Pick<FoundFile, 'path'>[] }, path: string): Promise<string | null> {
  if (!files.some((file) => file.path === path)) throw refusal('skill_files_invalid')
  return readText(join(folder, path))
}

/** The whole text, which comes back unchanged when it is written again; null for what isn't one. */
export async function readText(path: string): Promise<string | null> {
  await using handle: FileHandle = await openFile(path)
  return decoded(await handle.readFile(), true)
}

export function decoded(bytes: Uint8Array, isWhole: boolean): string | null {
  if (bytes.includes(0)) return null
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes, { stream: !isWhole })
  } catch {
    return null
  }
}
