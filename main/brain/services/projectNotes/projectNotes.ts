import { createHash } from 'node:crypto'
import { join } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { readVersion } from '#platform/files/changeFile.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { projectNotes as words } from '../../words/projectNotes.ts'
import { services as factsOf } from '../facts/index.ts'
import { NOTES_FILE } from './notesFile.ts'

const MAX_TOLD = 32_000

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
    const isWhole = !notes || notes.text.length <= MAX_TOLD
    if (isWhole) this.#known.set(run, notes?.digest ?? null)
    if (!notes) return ''
    const { messageId } = run.outlet
    if (this.#observe(notes) && messageId) this.#brain.store.messages.record(messageId, { projectNotesChanged: true })
    return words.block(NOTES_FILE, isWhole ? notes.text : `${notes.text.slice(0, MAX_TOLD)}\n\n${words.cut}`)
  }

  #observe({ path, digest }: { path: string; digest: string }): boolean {
    return this.#brain.store.projectNotes.observe(digestOf(path), digest)
  }

  async #read({ request }: RunContext): Promise<{ path: string; text: string; digest: string } | undefined> {
    const folder = await realTarget(workplaceOf(this.#brain, request).primary)
    const path = await realTarget(join(folder, NOTES_FILE))
    // A link could lead to anything that the person has.
    const bytes = isInside(folder, path) ? (await readVersion(path))?.bytes : undefined
    return bytes && { path, text: bytes.toString('utf8'), digest: digestOf(bytes) }
  }
}

const digestOf = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex')
