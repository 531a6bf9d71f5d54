import { randomUUID } from 'node:crypto'
import { appendFile, mkdir, open, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'

import { errorCode } from '../base/systemError.ts'
import type { ModelMessage } from '../models/message.ts'

export type SessionEntry = MessageEntry | NoteEntry | CompactionEntry

/** A message of the conversation. */
export interface MessageEntry {
  readonly type: 'message'
  readonly id: string
  readonly message: ModelMessage
  /** Names the record that the message was taken from, for whoever keeps such records. */
  readonly source?: string | undefined
}

/** What the application itself told the model, such as changed circumstances; the model reads it as a user's message. */
export interface NoteEntry {
  readonly type: 'note'
  readonly id: string
  readonly kind: string
  readonly text: string
  readonly details?: unknown
}

/** From here on, a summary stands for everything before the first kept entry. */
export interface CompactionEntry {
  readonly type: 'compaction'
  readonly id: string
  readonly summary: string
  readonly firstKeptId: string | null
  readonly details?: unknown
}

type New<Entry> = Entry extends SessionEntry ? Omit<Entry, 'id'> & { readonly id?: string } : never
export type NewEntry = New<SessionEntry>

/** All that one agent has said, heard and done in one conversation, oldest first. */
export class Session {
  readonly #entries: SessionEntry[]
  readonly #write: (entry: SessionEntry) => void
  readonly #flush: () => Promise<void>

  constructor(entries: SessionEntry[] = [], write: (entry: SessionEntry) => void = () => {}, flush: () => Promise<void> = async () => {}) {
    this.#entries = entries
    this.#write = write
    this.#flush = flush
  }

  get entries(): readonly SessionEntry[] {
    return this.#entries
  }

  append(entry: NewEntry): SessionEntry {
    const added = { ...entry, id: entry.id ?? randomUUID() }
    this.#entries.push(added)
    this.#write(added)
    return added
  }

  /** Waits until all that was appended is in the file, and fails when it could not be written. */
  flush(): Promise<void> {
    return this.#flush()
  }
}

/**
 * A session kept in a file of one JSON line an entry. Lines are only ever added, so a crash costs the last one at most.
 */
export async function openSession(file: string): Promise<Session> {
  const { entries, end } = await readEntries(file)
  // A line that a crash cut short would swallow the next one.
  let writing = end === 'whole' ? Promise.resolve() : endLine(file)
  writing.catch(() => {})
  const write = (entry: SessionEntry): void => {
    writing = writing.then(() => appendFile(file, `${JSON.stringify(entry)}\n`, { mode: 0o600 }))
    writing.catch(() => {})
  }
  return new Session(entries, write, () => writing)
}

async function readEntries(file: string): Promise<{ entries: SessionEntry[]; end: 'whole' | 'cut' }> {
  let text: string
  try {
    text = await readFile(file, 'utf8')
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error
    await mkdir(dirname(file), { recursive: true, mode: 0o700 })
    return { entries: [], end: 'whole' }
  }
  const entries = text.split('\n').flatMap((line) => parseEntry(line) ?? [])
  return { entries, end: text === '' || text.endsWith('\n') ? 'whole' : 'cut' }
}

async function endLine(file: string): Promise<void> {
  const handle = await open(file, 'a')
  try {
    await handle.write('\n')
  } finally {
    await handle.close()
  }
}

function parseEntry(line: string): SessionEntry | undefined {
  if (!line) return undefined
  try {
    // Only this class writes the file, so a line that is whole is an entry.
    return JSON.parse(line) as SessionEntry
  } catch {
    return undefined
  }
}
