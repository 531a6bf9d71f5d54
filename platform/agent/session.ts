import { randomUUID } from 'node:crypto'
import { appendFile, mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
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
export type NewCompaction = New<CompactionEntry>

/**
 * All that one agent has said, heard and done in one conversation, oldest first. Its file has one JSON line an entry.
 * Lines are only ever added, so a crash costs the last one at most.
 */
export class Session {
  readonly #entries: SessionEntry[]
  readonly #file: string | undefined
  #writing: Promise<unknown> = Promise.resolve()
  #isBroken = false

  /** Without a file it ends with this object. */
  constructor(entries: SessionEntry[] = [], file?: string) {
    this.#entries = entries
    this.#file = file
  }

  get entries(): readonly SessionEntry[] {
    return this.#entries
  }

  /** Something could not be written, so nothing after it was either: only the file tells what the session is now. */
  get isBroken(): boolean {
    return this.#isBroken
  }

  append(entry: NewEntry): SessionEntry {
    const added = { ...entry, id: entry.id ?? randomUUID() }
    this.#entries.push(added)
    const file = this.#file
    if (file) this.writeAfter(() => appendFile(file, `${JSON.stringify(added)}\n`, { mode: 0o600 }))
    return added
  }

  /** What is appended from now on reaches the file after this step, and not at all if it fails. */
  writeAfter(step: () => Promise<unknown>): void {
    this.#writing = this.#writing.then(step)
    this.#writing.catch(() => {
      this.#isBroken = true
    })
  }

  /** Waits until all that was appended is in the file, and fails when it could not be written. */
  async flush(): Promise<void> {
    await this.#writing
  }
}

/** A session whose file is yet to be made. */
export function beginSession(file: string): Session {
  const session = new Session([], file)
  session.writeAfter(() => mkdir(dirname(file), { recursive: true, mode: 0o700 }))
  return session
}

/** The session of a file, or a new one when there is none. */
export async function openSession(file: string): Promise<Session> {
  const text = await unlessMissing(readFile(file, 'utf8'))
  if (text === undefined) return beginSession(file)
  const session = new Session(text.split('\n').flatMap((line) => parseEntry(line) ?? []), file)
  // A line that a crash cut short would swallow the next one.
  if (text && !text.endsWith('\n')) session.writeAfter(() => appendFile(file, '\n'))
  return session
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
