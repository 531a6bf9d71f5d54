import { randomUUID } from 'node:crypto'
import { chmodSync, closeSync, existsSync, lstatSync, mkdirSync, openSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { workThrough } from '../base/boundedStep.ts'
import type { Store } from '../store.ts'

/** The most bytes of a tool's result that an event itself keeps. */
export const TOOL_RESULT_INLINE_BYTES = 8192

const folderName = 'run-events'

export interface ToolResultPayload {
  summary: string
  /** Where the whole result lies, relative to the data folder, when the summary is only its beginning. */
  result?: { path: string; bytes: number }
}

/** Keeps event rows small: a long result goes to a file, complete under its name before anything refers to it. */
export function toolResultPayload(dataFolder: string, summary: string): ToolResultPayload {
  const bytes = Buffer.from(summary)
  if (bytes.length <= TOOL_RESULT_INLINE_BYTES) return { summary }

  const folder = join(dataFolder, folderName)
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  if (!lstatSync(folder).isDirectory()) throw new Error('Invalid run event result directory')
  chmodSync(folder, 0o700)
  const name = `${randomUUID()}.txt`
  const file = join(folder, name)
  const unfinished = `${file}.${randomUUID()}.tmp`
  try {
    const handle = openSync(unfinished, 'wx', 0o600)
    try {
      writeFileSync(handle, bytes)
    } finally {
      closeSync(handle)
    }
    renameSync(unfinished, file)
  } catch (error) {
    rmSync(unfinished, { force: true })
    throw error
  }
  const beginning = bytes.subarray(0, TOOL_RESULT_INLINE_BYTES).toString()
  return { summary: beginning, result: { path: `${folderName}/${name}`, bytes: bytes.length } }
}

/** Deletes the results that no event names, because the write that wanted them was undone or cut off; in short steps. */
export function* removeUnusedResults({ database, dataFolder }: Store): Generator<void> {
  const folder = join(dataFolder, folderName)
  if (!existsSync(folder)) return
  for (let names = readdirSync(folder); names.length > 0; ) {
    const handled = workThrough(names, (name) => {
      const isUsed = database.get(
        `SELECT 1 FROM run_events
        WHERE kind = 'tool.result' AND payload ->> '$.result.path' IS NOT NULL AND payload ->> '$.result.path' = ?`,
        `${folderName}/${name}`,
      )
      if (!isUsed) rmSync(join(folder, name), { force: true })
    })
    names = names.slice(handled)
    yield
  }
}
