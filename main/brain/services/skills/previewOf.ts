/*
 * Turns a package folder into what its preview shows. The instructions are read first, and a
 * folder without usable ones is refused before anything else is listed. Then each file is looked
 * into, one after the other, and the entries that come of this feed the total, the largest
 * folders, the script count and the licenses.
 */
import { basename, dirname, join } from 'node:path'

import { SKILL_FILE, type EditableFile, type SkillImportDetails } from '#contract/skills/package.ts'
import { readSkillDocument } from '#contract/skills/skillMarkdown.ts'

import { filesBelow, lookedInto, readText } from './packageFiles.ts'
import { refusal } from './refusal.ts'

type Contents = Pick<SkillImportDetails, 'document' | 'files' | 'totalBytes' | 'summary'>

const MAX_LARGEST = 5
const MAX_LICENSE_BYTES = 200_000

/** What the person is shown of a package before it becomes a skill: all of it. */
export async function previewOf(folder: string): Promise<Contents> {
  const document = readSkillDocument((await readText(join(folder, SKILL_FILE))) ?? '')
  if (!document) throw refusal('skill_import_invalid')
  const found = await filesBelow(folder, Infinity)
  const files: EditableFile[] = []
  for (const file of found) files.push(await lookedInto(folder, file))
  const totalBytes = sizeOf(files)
  return {
    document,
    files,
    totalBytes,
    summary: {
      fileCount: files.length,
      totalBytes,
      largestFolders: largestFolders(files),
      scriptCount: files.filter(({ script }) => script).length,
      licenses: await licensesIn(folder, files),
    },
  }
}

const sizeOf = (files: readonly EditableFile[]): number => files.reduce((sum, { bytes }) => sum + bytes, 0)

function largestFolders(files: readonly EditableFile[]) {
  // A file counts for the folder it lies in directly: `a/b/x.md` adds to `a/b`, not to `a`. Files
  // at the top have the dirname `.`, which is no folder to name.
  const folders = Map.groupBy(files, ({ path }) => dirname(path))
  folders.delete('.')
  return Array.from(folders, ([name, inside]) => ({ name, bytes: sizeOf(inside), fileCount: inside.length })).sort((a, b) => b.bytes - a.bytes).slice(0, MAX_LARGEST)
}

async function licensesIn(folder: string, files: readonly EditableFile[]) {
  // `LICENSE`, `Licence.txt` and `COPYING` match, `licensed.md` doesn't, because a word has to end
  // there.
  const candidates = files.filter(({ path, text, bytes }) => text && bytes <= MAX_LICENSE_BYTES && /^(?:licen[cs]e|copying)\b/i.test(basename(path)))
  return Promise.all(candidates.map(async ({ path }) => {
    const text = (await readText(join(folder, path))) ?? ''
    const agpl = /GNU\s+AFFERO\s+GENERAL\s+PUBLIC\s+LICENSE/i.test(text)
    return { path, agpl, gpl: !agpl && /GNU\s+GENERAL\s+PUBLIC\s+LICENSE/i.test(text) }
  }))
}
