import { constants } from 'node:fs'
import { copyFile, mkdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'

import { RpcError } from '#contract/rpc/errors.ts'
import {
  SKILL_FILE,
  SKILL_IMPORT_FILE_MAX_BYTES,
  SKILL_IMPORT_MAX_BYTES,
  SKILL_IMPORT_MAX_FILES,
  type SkillImportDetails,
  skillPackagePathSafe,
} from '#contract/skills/package.ts'

import { type FoundFile, filesBelow } from './packageFiles.ts'
import { refusal } from './refusal.ts'
import { unpack } from './unpack.ts'

/** What systems leave in every folder, and what versions are kept in. */
const LITTER: ReadonlySet<string> = new Set(['.git', '.DS_Store', '__MACOSX', 'Thumbs.db'])
const MAX_SEEN = 100_000

export interface Taken {
  readonly source: SkillImportDetails['source']
  /** Files that don't belong to the skill. */
  readonly skipped: number
}

/** Copies the skill that the person picked, a file, an archive or a folder, into an empty folder. Nothing in it runs. */
export async function takePackage(picked: string, folder: string, signal: AbortSignal): Promise<Taken> {
  const isFolder = (await stat(picked)).isDirectory()
  const extension = extname(picked).toLowerCase()
  if (isFolder) return { source: 'folder', skipped: await takeSkill(picked, folder, signal) }
  if (['.md', '.markdown', '.txt'].includes(extension)) {
    await copyFiles([{ from: picked, path: SKILL_FILE, bytes: (await stat(picked)).size }], folder, signal)
    return { source: 'file', skipped: 0 }
  }
  if (extension !== '.zip') throw refusal('skill_import_unsupported')
  const unpacked = `${folder}.zip`
  try {
    await unpack(picked, unpacked, signal)
    return { source: 'zip', skipped: await takeSkill(unpacked, folder, signal) }
  } catch (error) {
    throw error instanceof RpcError || signal.aborted ? error : refusal('skill_import_unreadable')
  } finally {
    await rm(unpacked, { recursive: true, force: true })
  }
}

/** Copies any files, or a folder under its own name. */
export async function takeFiles(paths: readonly string[], folder: string, signal: AbortSignal): Promise<void> {
  const found = await Promise.all(paths.map(async (path) => {
    const { size, ...stats } = await stat(path).then((all) => ({ size: all.size, isFolder: all.isDirectory() }))
    if (!stats.isFolder) return [{ from: path, path: basename(path), bytes: size }]
    return (await seenIn(path)).map((file) => ({ from: checked(path, file), path: `${basename(path)}/${file.path}`, bytes: file.bytes }))
  }))
  await copyFiles(found.flat(), folder, signal)
}

/** The skill's own folder is the one whose instructions lie nearest; gives how many files lie beside it. */
async function takeSkill(picked: string, folder: string, signal: AbortSignal): Promise<number> {
  const seen = await seenIn(picked)
  const depthOf = (path: string): number => path.split('/').length
  const [main, next] = seen.filter(({ path }) => basename(path).toLowerCase() === SKILL_FILE.toLowerCase())
  // Of two that lie side by side nobody knows which one is meant.
  if (!main || (next && depthOf(next.path) === depthOf(main.path))) throw refusal('skill_import_invalid')
  const root = main.path.slice(0, -SKILL_FILE.length)
  const own = seen.filter(({ path }) => path.startsWith(root))
  const files = own.map((file) => ({ from: checked(picked, file), path: file === main ? SKILL_FILE : file.path.slice(root.length), bytes: file.bytes }))
  await copyFiles(files, folder, signal)
  return seen.length - own.length
}

async function seenIn(folder: string): Promise<FoundFile[]> {
  try {
    return await filesBelow(folder, MAX_SEEN, ({ name }) => LITTER.has(name))
  } catch (error) {
    throw refusal(error instanceof RangeError ? 'skill_import_too_many_files' : 'skill_import_unreadable')
  }
}

/** A link would bring in what nobody sees. */
function checked(folder: string, { path, isSpecial }: FoundFile): string {
  if (isSpecial) throw refusal('skill_import_unsafe')
  return join(folder, path)
}

async function copyFiles(files: readonly { from: string; path: string; bytes: number }[], folder: string, signal: AbortSignal): Promise<void> {
  if (files.length > SKILL_IMPORT_MAX_FILES) throw refusal('skill_import_too_many_files')
  if (files.some(({ bytes }) => bytes > SKILL_IMPORT_FILE_MAX_BYTES)) throw refusal('skill_import_file_too_large')
  if (files.reduce((sum, { bytes }) => sum + bytes, 0) > SKILL_IMPORT_MAX_BYTES) throw refusal('skill_import_too_large')
  const placed = files.map(({ from, path }) => ({ from, path: path.normalize('NFC') }))
  const isSafe = placed.every(({ path }) => skillPackagePathSafe(path))
  // On some systems these would be one file.
  if (!isSafe || new Set(placed.map(({ path }) => path.toLowerCase())).size < placed.length) throw refusal('skill_import_unsafe')
  await mkdir(folder, { recursive: true, mode: 0o700 })
  for (const { from, path } of placed) {
    signal.throwIfAborted()
    const to = join(folder, path)
    await mkdir(dirname(to), { recursive: true, mode: 0o700 })
    await copyFile(from, to, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE)
  }
}
