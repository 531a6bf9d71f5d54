import { cp, mkdir, open, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
import type { SessionEntry } from './session.ts'
import { parseEntry } from './sessionFile.ts'

export interface Branch {
  /** The record at which the new session parts from the old one, which it doesn't know. */
  readonly before: string
  /** The new names of records that were copied. */
  readonly renamed: ReadonlyMap<string, string>
}

/** Makes a session that knows all that another one did before a record. One that is there already stays, and none is made where the record is unknown. */
export async function branchSession(from: string, to: string, branch: Branch): Promise<void> {
  const file = await unlessMissing(open(from))
  if (!file) return
  let isWhole = false
  const lines = async function* (): AsyncGenerator<string> {
    for await (const line of file.readLines()) {
      const entry = parseEntry(line)
      if (!entry) continue
      isWhole = sourceOf(entry) === branch.before
      if (isWhole) return
      yield `${JSON.stringify(renamed(entry, branch.renamed))}\n`
    }
  }
  // One that a crash cut short would be taken for a whole one.
  const unfinished = `${to}.new`
  try {
    if (await unlessMissing(stat(to))) return
    await mkdir(dirname(to), { recursive: true, mode: 0o700 })
    await unlessMissing(cp(`${from}.pictures`, `${to}.pictures`, { recursive: true }))
    await writeFile(unfinished, lines(), { mode: 0o600 })
    if (isWhole) await rename(unfinished, to)
  } finally {
    await rm(unfinished, { force: true })
    await file.close()
  }
}

const sourceOf = (entry: SessionEntry): string | undefined => (entry.type === 'note' ? undefined : entry.source)

function renamed(entry: SessionEntry, names: ReadonlyMap<string, string>): SessionEntry {
  const source = sourceOf(entry)
  const name = source === undefined ? undefined : names.get(source)
  return name === undefined || entry.type === 'note' ? entry : { ...entry, source: name }
}
