import { randomUUID } from 'node:crypto'
import { stat } from 'node:fs/promises'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import type { FileChange, FileVersion } from '#platform/files/changeFile.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import type { RunOfBot, Versions } from './versions.ts'

/** Keeps what a run changes, so that people can see it and take it back. */
export class Recorder {
  readonly #brain: Brain
  readonly #versions: Versions
  readonly #run: RunOfBot
  readonly #request: RunContext['request']
  readonly #changed: () => void
  #roots: Promise<readonly string[]> | undefined

  constructor(brain: Brain, versions: Versions, { id, request }: Pick<RunContext, 'id' | 'request'>, changed: () => void) {
    this.#brain = brain
    this.#versions = versions
    this.#run = { runId: id, botId: request.bot.id }
    this.#request = request
    this.#changed = changed
  }

  /**
   * Called before a file changes: a crash in between leaves a record of something that didn't happen, never a change without
   * one. Gives what takes the record back.
   */
  async keep({ path, before, after }: FileChange): Promise<() => void> {
    const [beforeRef, afterRef, root] = await Promise.all([this.#save(before), this.#save(after), this.#rootOf(path)])
    const id = randomUUID()
    const { runFileChanges } = this.#brain.store
    runFileChanges.record({
      id, ...this.#run, ...root, path, beforeRef, afterRef,
      kind: before ? (after ? 'modify' : 'delete') : 'add',
      beforeMode: before?.mode ?? null,
      afterMode: after?.mode ?? null,
    })
    this.#changed()
    return () => runFileChanges.withdraw(id)
  }

  async #save(version: FileVersion | undefined): Promise<string | null> {
    return version?.bytes ? this.#versions.save(this.#run, version.bytes) : null
  }

  /** The nearest of the run's folders around a file; the main one for what lies elsewhere. */
  async #rootOf(path: string) {
    this.#roots ??= Promise.all(workplaceOf(this.#brain, this.#request).writable.map(realTarget))
    const roots = await this.#roots
    const around = roots.filter((folder) => isInside(folder, path)).sort((a, b) => b.length - a.length)
    const root = around[0] ?? roots[0] ?? path
    const { dev, ino } = await stat(root, { bigint: true })
    return { root, rootDevice: String(dev), rootInode: String(ino) }
  }
}
