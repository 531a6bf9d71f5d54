import { randomUUID } from 'node:crypto'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
import { holdFolder } from './heldFolder.ts'

/** A file that is written beside the one whose place it takes. */
export interface Unfinished extends AsyncDisposable {
  readonly name: string
}

/** Those that this process is at. */
const open = new Set<string>()

const nameOf = (id: string): string => `.${id}.tmp`

/** Notes in the folder `notes`, until this is disposed of, that there may be such a file: after a crash nobody else could tell whose it is. */
export async function beginUnfinished(notes: string, folder: string): Promise<Unfinished> {
  const id = randomUUID()
  const note = join(notes, id)
  open.add(id)
  await mkdir(notes, { recursive: true, mode: 0o700 })
  await writeFile(note, folder, { mode: 0o600 })
  return {
    name: nameOf(id),
    async [Symbol.asyncDispose]() {
      await rm(note, { force: true })
      open.delete(id)
    },
  }
}

/** Removes what an earlier process was at when it was killed, and nothing else. */
export async function removeUnfinished(notes: string): Promise<void> {
  const ids = (await unlessMissing(readdir(notes))) ?? []
  for (const id of ids.filter((each) => !open.has(each))) {
    const note = join(notes, id)
    try {
      await using folder = await holdFolder(await readFile(note, 'utf8'))
      await rm(folder.at(nameOf(id)), { force: true })
    } catch {
      // The folder is gone, or is another one by now.
    }
    await rm(note, { force: true })
  }
}
