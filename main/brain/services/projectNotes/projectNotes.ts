import { createHash } from 'node:crypto'
import { lstat } from 'node:fs/promises'
import { join } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { openFile } from '#platform/files/openFile.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { projectNotes as words } from '../../words/projectNotes.ts'
import { services as factsOf } from '../facts/index.ts'
import { NOTES_FILE } from './notesFile.ts'

const MAX_TOLD = 32_000
/** More bytes than so many characters can have. */
const MAX_READ = 3 * MAX_TOLD

interface Notes {
  readonly path: string
  readonly text: string
  /** Of the whole content, if that was read. */
  readonly digest: string
  readonly isWhole: boolean
}

/** The notes of the folders in which Bots work: each is told of them, and the person when they have changed since. */
export class ProjectNotes {
  readonly #brain: Brain
  /** What each run knows of them: their digest, or null where there are none. */
  readonly #known = new WeakMap<RunContext, string | null>()

  constructor(brain: Brain) {
    this.#brain = brain
    factsOf(brain).addBlock('project', (run) => this.#tell(run))
  }

  /** The digest of the notes that the run has read whole, null where there are none, and nothing when it knows only a part. */
  knownTo(run: RunContext): string | null | undefined {
    return this.#known.get(run)
  }

  /** The Bot has written them itself, so they are no news. */
  async written(run: RunContext): Promise<void> {
    const notes = await this.#read(run)
    if (!notes) return
    this.#known.set(run, notes.digest)
    this.#observe(notes)
  }

  async #tell(run: RunContext): Promise<string> {
    const notes = await this.#read(run)
    if (!notes || notes.isWhole) this.#known.set(run, notes?.digest ?? null)
    if (!notes) return ''
    const { messageId } = run.outlet
    if (this.#observe(notes) && messageId) this.#brain.store.messages.record(messageId, { projectNotesChanged: true })
    return words.block(NOTES_FILE, notes.isWhole ? notes.text : `${notes.text.slice(0, MAX_TOLD)}\n\n${words.cut}`)
  }

  #observe({ path, digest }: { path: string; digest: string }): boolean {
    return this.#brain.store.projectNotes.observe(digestOf(path), digest)
  }

  async #read({ request }: RunContext): Promise<Notes | undefined> {
    const { primary } = workplaceOf(this.#brain, request)
    // Most folders have none, and the first word of a reply waits for each look.
    if (!(await unlessMissing(lstat(join(primary, NOTES_FILE))))) return undefined
    const folder = await realTarget(primary)
    const path = await realTarget(join(folder, NOTES_FILE))
    // A link could lead to anything that the person has.
    const handle = isInside(folder, path) ? await unlessMissing(openFile(path)) : undefined
    if (!handle) return undefined
    await using file = handle
    const { size } = await file.stat()
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, MAX_READ)), 0, undefined, 0)
    const bytes = buffer.subarray(0, bytesRead)
    const text = bytes.toString('utf8')
    // Further down, a change is only noticed by the size: nobody waits for a whole log that somebody calls notes.
    return { path, text, digest: digestOf(size > MAX_READ ? `${size} ${digestOf(bytes)}` : bytes), isWhole: size <= MAX_READ && text.length <= MAX_TOLD }
  }
}

const digestOf = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex')
