import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import type { FileChange } from '#platform/files/changeFile.ts'
import type { ObservedChange } from '#platform/files/observe.ts'
import type { NewFileChange } from '#store/files/runFileChangesRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunRequest } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import type { RunOfBot, Versions } from './versions.ts'

/** Rows that are stored at once, so that nobody waits long for the database. */
const CHUNK = 50

/** Keeps what a run changes, so that people can see it and take it back. */
export class Recorder {
  readonly #brain: Brain
  readonly #versions: Versions
  readonly #run: RunOfBot
  readonly #request: RunRequest
  readonly #changed: () => void
  #folders: Promise<readonly string[]> | undefined

  constructor(brain: Brain, versions: Versions, { id, request }: { readonly id: string; readonly request: RunRequest }, changed: () => void) {
    this.#brain = brain
    this.#versions = versions
    this.#run = { runId: id, botId: request.bot.id }
    this.#request = request
    this.#changed = changed
  }

  /** The real paths of those that the run may write in. */
  get folders(): Promise<readonly string[]> {
    return (this.#folders ??= Promise.all(workplaceOf(this.#brain, this.#request).writable.map(realTarget)))
  }

  /**
   * Called before a file changes: a crash in between leaves a record of something that didn't happen, never a change without
   * one. Gives what takes the record back.
   */
  async keep({ path, before, after }: FileChange): Promise<() => void> {
    const id = randomUUID()
    const { runFileChanges } = this.#brain.store
    runFileChanges.record({ id, ...(await this.#row(path, before ? (after ? 'modify' : 'delete') : 'add', before, after)) })
    this.#changed()
    return () => runFileChanges.withdraw(id)
  }

  /** Records what a command was seen to have changed by the time it ended. The run may have gone on with the same files since. */
  async add(changes: readonly ObservedChange[], createdAt: string): Promise<void> {
    if (changes.length === 0) return
    const { database, runFileChanges } = this.#brain.store
    const known = runFileChanges.paths(this.#run.runId)
    for (let index = 0; index < changes.length; index += CHUNK) {
      const rows = await Promise.all(changes.slice(index, index + CHUNK).map(({ path, kind, before, after }) => {
        // Without its versions it is only noted as seen, unless the run itself had written the file before.
        const isKept = (kind === 'add' || before) && (kind === 'delete' || after)
        return this.#row(path, isKept || known.has(path) ? kind : 'command', before, after)
      }))
      database.transaction(() => rows.forEach((row) => runFileChanges.record({ ...row, createdAt })))
    }
    this.#changed()
  }

  /** Records that files changed after the run had ended: it can't be sure that nobody else did it, so that nothing of it is taken back. */
  async note(changes: readonly ObservedChange[], createdAt: string): Promise<void> {
    const known = this.#brain.store.runFileChanges.paths(this.#run.runId)
    await this.add(changes.flatMap(({ path, kind }) => (known.has(path) ? [] : [{ path, kind }])), createdAt)
  }

  async #row(path: string, kind: NewFileChange['kind'], before: Version | undefined, after: Version | undefined): Promise<NewFileChange> {
    const [beforeRef, afterRef, root] = await Promise.all([this.#save(before), this.#save(after), this.#rootOf(path)])
    return { ...this.#run, ...root, path, kind, beforeRef, afterRef, beforeMode: before?.mode ?? null, afterMode: after?.mode ?? null }
  }

  async #save(version: Version | undefined): Promise<string | null> {
    return version?.bytes ? this.#versions.save(this.#run, version.bytes) : null
  }

  /** The nearest of the run's folders around a file; the main one for what lies elsewhere. */
  async #rootOf(path: string) {
    const folders = await this.folders
    const around = folders.filter((folder) => isInside(folder, path)).sort((a, b) => b.length - a.length)
    const root = around[0] ?? folders[0] ?? path
    const { dev, ino } = await stat(root, { bigint: true })
    return { root, rootDevice: String(dev), rootInode: String(ino) }
  }
}

interface Version {
  readonly bytes: Uint8Array | undefined
  readonly mode: number
}
