import { homedir } from 'node:os'

import { isInside } from '#platform/base/isInside.ts'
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

/** Called when a command has ended, or when nobody is to look at it any longer. */
export type EndObserving = (how?: 'stopped') => void

const nothing: EndObserving = () => {}

/** Finds out what the commands of a run change. */
export class CommandObserver {
  readonly #options: Options
  /** Commands that are at work. */
  #open = 0
  /** Until what has ended is on record. */
  #recording: Promise<void> = Promise.resolve()
  #hasBegun = false
  #hasRunEnded = false

  constructor(options: Options) {
    this.#options = options
  }

  /** Before a command runs. What this gives is called after it: its changes are then recorded while the run goes on. */
  async begin(line: string, cwd: string): Promise<EndObserving> {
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
    this.#open++
    this.#hasBegun = true
    let isOpen = true
    return (how) => {
      if (!isOpen) return
      isOpen = false
      this.#open--
      const isLast = this.#hasRunEnded && this.#open === 0
      // A command that was stopped after its run ran beside the person's own work, and who changed what can't be told apart.
      const isTheirs = this.#hasRunEnded && how === 'stopped'
      this.#record('end', isTheirs ? 'nothing' : this.#hasRunEnded ? 'paths' : 'all')
      if (isLast) this.#forget()
    }
  }

  /** Waits until all that the commands have changed so far is on record. */
  async recorded(): Promise<void> {
    if (this.#open > 0 && !this.#hasRunEnded) this.#record('look', 'all')
    await this.#recording
  }

  /** As `recorded`, at the end of the run. Some commands may go on after it. */
  async finish(): Promise<void> {
    const recorded = this.recorded()
    if (this.#hasBegun && !this.#hasRunEnded) this.#forget(this.#open === 0 ? 'forget' : 'forgetContents')
    this.#hasRunEnded = true
    await recorded
    await this.#recording
  }

  #record(way: 'look' | 'end', what: 'all' | 'paths' | 'nothing'): void {
    const { runId, observing, recorder } = this.#options
    const endedAt = new Date().toISOString()
    const looked = observing.call(way, { id: runId })
    // It may fail before its turn, in which that is told.
    looked.catch(() => {})
    this.#then(async () => {
      const changes = await looked
      if (what === 'all') await recorder.add(changes, endedAt)
      else if (what === 'paths') await recorder.note(changes, endedAt)
    })
  }

  #forget(what: 'forget' | 'forgetContents' = 'forget'): void {
    const { runId, observing } = this.#options
    this.#then(() => observing.call(what, { id: runId }))
  }

  /** One after the other. */
  #then(work: () => Promise<unknown>): void {
    this.#recording = this.#recording.then(work).then(() => {}, this.#options.failed)
  }
}
