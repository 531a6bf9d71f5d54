import { randomUUID } from 'node:crypto'
import { appendFile, mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'

import type { KeptMessage } from '../models/message.ts'
import { Pictures } from './pictures.ts'
import { readSessionFile } from './sessionFile.ts'

export type SessionEntry = MessageEntry | NoteEntry | CompactionEntry

/** A message of the conversation. */
export interface MessageEntry {
  readonly type: 'message'
  readonly id: string
  readonly message: KeptMessage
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
  /** What the person asked for last, while that is being worked on and stands in nothing that was kept. */
  readonly openRequest?: string | undefined
  /** The latest record of which the summary tells. */
  readonly source?: string | undefined
  readonly details?: unknown
}

/** Hides in a text what may stand on no disk. */
export type Mask = (text: string) => string

type New<Entry> = Entry extends SessionEntry ? Omit<Entry, 'id'> & { readonly id?: string } : never
export type NewEntry = New<SessionEntry>
export type NewCompaction = New<CompactionEntry>

/**
 * What one agent has said, heard and done in one conversation, oldest first and as far back as the last summary needs
 * it. The file has everything that there ever was, one JSON line an entry. Lines are only ever added, so a crash costs
 * the last one at most.
 */
export class Session {
  readonly pictures: Pictures
  #entries: SessionEntry[]
  readonly #file: string | undefined
  readonly #mask: Mask
  #writing: Promise<unknown> = Promise.resolve()
  /** What the next write takes along. */
  #lines: string[] | undefined
  #isBroken = false

  /** Without a file it ends with this object. */
  constructor(entries: SessionEntry[] = [], file?: string, mask: Mask = (text) => text) {
    this.#entries = entries
    this.#file = file
    this.#mask = mask
    this.pictures = new Pictures(file && `${file}.pictures`)
  }

  get entries(): readonly SessionEntry[] {
    return this.#entries
  }

  /** The records that the entries tell of. */
  get sources(): ReadonlySet<string> {
    return new Set(this.#entries.flatMap((entry) => sourceOf(entry) ?? []))
  }

  /** Something could not be written, so nothing after it was either: only the file tells what the session is now. */
  get isBroken(): boolean {
    return this.#isBroken
  }

  append(entry: NewEntry): SessionEntry {
    const added = this.#prepare(entry)
    this.#entries.push(added)
    if (this.#file) this.#write(this.#file, `${JSON.stringify(masked(added, this.#mask))}\n`)
    return added
  }

  /** Lines that come while others are written go into the file together. */
  #write(file: string, line: string): void {
    if (!this.#lines) {
      const lines: string[] = []
      this.writeAfter(() => {
        if (this.#lines === lines) this.#lines = undefined
        return appendFile(file, lines.join(''), { mode: 0o600 })
      })
      this.#lines = lines
    }
    this.#lines.push(line)
  }

  #prepare(entry: NewEntry): SessionEntry {
    const id = entry.id ?? randomUUID()
    switch (entry.type) {
      case 'note':
        return { ...entry, id }
      case 'message': {
        const { message, save } = this.pictures.takeFrom(entry.message)
        if (save && this.#file) this.writeAfter(save)
        return { ...entry, id, message }
      }
      case 'compaction':
        return { ...entry, id, source: this.#forgetBefore(entry.firstKeptId) }
    }
  }

  /** Gives the latest source that goes with it. */
  #forgetBefore(firstKeptId: string | null): string | undefined {
    const firstKept = this.#entries.findIndex(({ id }) => id === firstKeptId)
    const forgotten = firstKept === -1 ? this.#entries : this.#entries.slice(0, firstKept)
    this.#entries = this.#entries.slice(forgotten.length)
    return forgotten.map(sourceOf).findLast((source) => source !== undefined)
  }

  /** What is appended from now on reaches the file after this step, and not at all if it fails. */
  writeAfter(step: () => Promise<unknown>): void {
    this.#lines = undefined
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

const sourceOf = (entry: SessionEntry): string | undefined => (entry.type === 'note' ? undefined : entry.source)

/** A model may repeat a secret that it was shown. Everything else is masked before the model hears of it. */
function masked(entry: SessionEntry, mask: Mask): SessionEntry {
  if (entry.type === 'compaction') return { ...entry, summary: mask(entry.summary) }
  if (entry.type !== 'message' || entry.message.role !== 'assistant') return entry
  const content = entry.message.content.flatMap((part): typeof part | [] => {
    if (part.type === 'text') return { ...part, text: mask(part.text) }
    if (part.type === 'toolCall') return { ...part, input: maskedValue(part.input, mask) }
    // Providers take back a thought only as they signed it.
    return mask(part.text) === part.text ? part : []
  })
  return { ...entry, message: { ...entry.message, content } }
}

const maskedValue = (value: unknown, mask: Mask): unknown =>
  JSON.parse(JSON.stringify(value ?? null), (_, part: unknown) => (typeof part === 'string' ? mask(part) : part))

/** A session whose file is yet to be made. */
export function beginSession(file: string, mask?: Mask): Session {
  const session = new Session([], file, mask)
  session.writeAfter(() => mkdir(dirname(file), { recursive: true, mode: 0o700 }))
  return session
}

/** The session of a file, or a new one when there is none. */
export async function openSession(file: string, mask?: Mask): Promise<Session> {
  const stored = await readSessionFile(file)
  if (!stored) return beginSession(file, mask)
  const session = new Session(stored.entries, file, mask)
  // A line that a crash cut short would swallow the next one.
  if (stored.isCutShort) session.writeAfter(() => appendFile(file, '\n'))
  return session
}
