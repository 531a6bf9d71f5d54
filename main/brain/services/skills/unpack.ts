import { createReadStream } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'

import { Unzip, UnzipInflate, UnzipPassThrough } from 'fflate'

import { SKILL_IMPORT_FILE_MAX_BYTES, SKILL_IMPORT_MAX_BYTES, SKILL_IMPORT_MAX_FILES, skillPackagePathSafe } from '#contract/skills/package.ts'

import { refusal } from './refusal.ts'

interface Unpacked {
  readonly path: string
  readonly parts: Uint8Array[]
}

/**
 * Writes the files of a zip into a folder, a piece of the archive after the other, so that nothing waits for a large one. An
 * archive may say anything of itself: what counts is how much really comes out, and where it would lie.
 */
export async function unpack(zip: string, folder: string, signal: AbortSignal): Promise<void> {
  let [bytes, files] = [0, 0]
  let ready: Unpacked[] = []
  const unzip = new Unzip((file) => {
    if (file.name.endsWith('/')) return
    files += 1
    if (files > SKILL_IMPORT_MAX_FILES) throw refusal('skill_import_too_many_files')
    if (!skillPackagePathSafe(file.name)) throw refusal('skill_import_unsafe')
    const entry: Unpacked = { path: file.name, parts: [] }
    let size = 0
    file.ondata = (error, part, isLast) => {
      if (error) throw error
      bytes += part.length
      size += part.length
      if (bytes > SKILL_IMPORT_MAX_BYTES) throw refusal('skill_import_too_large')
      if (size > SKILL_IMPORT_FILE_MAX_BYTES) throw refusal('skill_import_file_too_large')
      entry.parts.push(part)
      if (isLast) ready.push(entry)
    }
    file.start()
  })
  unzip.register(UnzipInflate)
  unzip.register(UnzipPassThrough)
  for await (const part of createReadStream(zip, { signal, highWaterMark: 64 * 1024 })) {
    unzip.push(part)
    for (const entry of ready) {
      const path = join(folder, entry.path)
      await mkdir(dirname(path), { recursive: true, mode: 0o700 })
      // A second file of the same name would hide what the first one is.
      await writeFile(path, entry.parts, { flag: 'wx', mode: 0o600 })
    }
    ready = []
  }
}
