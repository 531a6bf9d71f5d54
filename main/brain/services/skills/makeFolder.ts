import { randomBytes } from 'node:crypto'
import { copyFile, link, mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { SKILL_FILE, SKILL_IMPORT_FILE_MAX_BYTES, SKILL_IMPORT_MAX_BYTES, SKILL_IMPORT_MAX_FILES, type SkillFileChange } from '#contract/skills/package.ts'

import { type FoundFile, filesBelow } from './packageFiles.ts'
import { refusal } from './refusal.ts'

/** Where the bytes of a file come from: a file that is there, or a text. */
type Content = { readonly from: string; readonly bytes: number } | { readonly text: string; readonly bytes: number }

export interface FolderSource {
  readonly folder: string
  readonly files: readonly FoundFile[]
}

/** The files of a skill besides its instructions. */
export const supportingFiles = async (folder: string): Promise<FoundFile[]> =>
  (await filesBelow(folder, SKILL_IMPORT_MAX_FILES)).filter(({ path, isSpecial }) => path !== SKILL_FILE && !isSpecial)

/**
 * Makes a folder with the instructions and all files, those of `base` but for the changes. Names count without their case, so
 * that the same folder can lie on every system.
 */
export async function makeFolder(folder: string, instructions: string, base: FolderSource | undefined, changes: readonly SkillFileChange[], uploadOf: (id: string) => FolderSource | undefined): Promise<void> {
  const files = new Map((base?.files ?? []).map(({ path, bytes }) => [path.toLowerCase(), { path, content: { from: join(base?.folder ?? '', path), bytes } as Content }]))
  for (const change of changes) {
    const key = change.path.toLowerCase()
    files.delete(key)
    if (!('remove' in change)) files.set(key, { path: change.path, content: contentOf(change, uploadOf) })
  }
  check([...files.keys()], [...files.values()].map(({ content }) => content.bytes))
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await writeFile(join(folder, SKILL_FILE), instructions, { mode: 0o600 })
  for (const { path, content } of files.values()) {
    const to = join(folder, path)
    await mkdir(dirname(to), { recursive: true, mode: 0o700 })
    if ('text' in content) await writeFile(to, content.text, { mode: 0o600 })
    // Nobody writes into a skill's files, so that two versions can share them.
    else await link(content.from, to).catch(() => copyFile(content.from, to))
  }
}

function contentOf(change: Exclude<SkillFileChange, { remove: true }>, uploadOf: (id: string) => FolderSource | undefined): Content {
  if ('text' in change) return { text: change.text, bytes: Buffer.byteLength(change.text) }
  const { uploadId, path } = change.upload
  const upload = uploadOf(uploadId)
  const file = upload?.files.find((each) => each.path === path)
  if (!upload || !file) throw refusal('skill_files_invalid')
  return { from: join(upload.folder, path), bytes: file.bytes }
}

function check(paths: readonly string[], sizes: readonly number[]): void {
  if (paths.length >= SKILL_IMPORT_MAX_FILES) throw refusal('skill_import_too_many_files')
  if (sizes.some((bytes) => bytes > SKILL_IMPORT_FILE_MAX_BYTES)) throw refusal('skill_import_file_too_large')
  if (sizes.reduce((sum, bytes) => sum + bytes, 0) > SKILL_IMPORT_MAX_BYTES) throw refusal('skill_import_too_large')
  const taken = new Set([...paths, SKILL_FILE.toLowerCase()])
  // A file can't be the folder of another one.
  if (paths.some((path) => foldersOf(path).some((folder) => taken.has(folder)))) throw refusal('skill_files_invalid')
}

const foldersOf = (path: string): string[] => path.split('/').slice(0, -1).map((_, index, parts) => parts.slice(0, index + 1).join('/'))

/** A name that a person recognises, and that no other folder has. */
export function folderName(skillName: string): string {
  const readable = skillName.normalize('NFC').toLowerCase().replaceAll(/[^\p{L}\p{N}]+/gu, '-').slice(0, 40).replaceAll(/^-|-$|[\uD800-\uDBFF]$/gu, '')
  return `${readable || 'skill'}-${randomBytes(4).toString('hex')}`
}
