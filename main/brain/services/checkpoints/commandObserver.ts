import { homedir } from 'node:os'

import { isInside } from '#platform/base/isInside.ts'
import { createSerialQueue, type SerialQueue } from '#platform/base/serialQueue.ts'
import { sleep } from '#platform/base/wait.ts'
import { analyzeCommand } from '#platform/commandLine/analyze.ts'
import type { openObserving } from '#platform/files/observe.ts'

import type { Recorder } from './recorder.ts'

interface Options {
  readonly runId: string
  readonly observing: ReturnType<typeof openObserving>
  readonly recorder: Recorder
  /** A command runs also when nobody can tell what it changes. */
  readonly failed: (error: unknown) => void
}

/** No command waits longer for somebody to look at its folders; of the largest, less is known then. */
const MAX_WAIT_MS = 3000

const nothing: Disposable = { [Symbol.dispose]: () => {} }

/** Finds out what the commands of a run change. */
export class CommandObserver {
  readonly #options: Options
  readonly #inTurn: SerialQueue = createSerialQueue()
  /** One for each command, until its changes are recorded. */
  readonly #open: Promise<void>[] = []

  constructor(options: Options) {
    this.#options = options
  }

  /** Before a command runs. What this gives is disposed of after it: its changes are then recorded while the run goes on. */
  async begin(line: string, cwd: string): Promise<Disposable> {
    const { runId, observing, recorder, failed } = this.#options
    try {
      const { readonly: changesNothing, writes } = await analyzeCommand(line, { cwd, home: homedir() })
      if (changesNothing) return nothing
      const folders = await recorder.folders
      const named = writes.map((path) => path.replace(/\/\*$/, '')).filter((path) => folders.some((folder) => isInside(folder, path)))
      const looked = observing.call('begin', { id: runId, folders, named, startsAt: Date.now() + MAX_WAIT_MS })
      await Promise.race([looked, sleep(MAX_WAIT_MS)])
      looked.catch(failed)
    } catch (error) {
      failed(error)
      return nothing
    }
    const { promise, resolve } = Promise.withResolvers<void>()
    this.#open.push(promise)
    return { [Symbol.dispose]: () => void this.#end().then(resolve) }
  }

  /** Waits until the changes of all commands so far are on record. */
  async recorded(): Promise<void> {
    await Promise.all(this.#open)
  }

  /** As `recorded`, after the last command. */
  async finish(): Promise<void> {
    if (this.#open.length === 0) return
    const { runId, observing, failed } = this.#options
    await this.recorded()
    await observing.call('forget', { id: runId }).catch(failed)
  }

  async #end(): Promise<void> {
    const { runId, observing, recorder, failed } = this.#options
    const endedAt = new Date().toISOString()
    try {
      const changes = await observing.call('end', { id: runId })
      await this.#inTurn(() => recorder.add(changes, endedAt))
    } catch (error) {
      failed(error)
    }
  }
}
