import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'
import { atMostEvery } from '#platform/base/atMostEvery.ts'
import type { FileChange } from '#platform/files/changeFile.ts'
import { openObserving } from '#platform/files/observe.ts'
import type { StoredCheckpoint } from '#store/files/fileCheckpointsRepo.ts'
import type { FileChange as FileChangeRecord } from '#store/files/runFileChangesRepo.ts'

import { logFault } from '../../../log/fault.ts'
import { type Brain, defineService } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { CommandObserver, type EndObserving } from './commandObserver.ts'
import { Recorder } from './recorder.ts'
import { Restorer } from './restorer.ts'
import { letGo } from './retention.ts'
import { takeCheckpoint } from './takeCheckpoint.ts'
import { hasEffect, Turns } from './turns.ts'
import { Versions } from './versions.ts'

/** Pages that show a turn read it anew each time they hear of it. */
const TELL_MS = 1000

interface RunRecord {
  readonly files: Recorder
  readonly commands: CommandObserver
}

/** Remembers what runs did to files, so that people can see it and take it back. */
class Checkpoints {
  readonly versions: Versions
  readonly restorer: Restorer
  readonly turns: Turns
  readonly #brain: Brain
  readonly #observing = openObserving()
  /** Of the runs that are at work, by their ids. */
  readonly #records = new Map<string, RunRecord>()
  /** Those that are being taken, by run. */
  readonly #taking = new Map<string, Promise<StoredCheckpoint[]>>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.versions = new Versions(brain.dataDir)
    this.restorer = new Restorer(brain, this.versions)
    this.turns = new Turns(brain, this.versions)
    const unsubscribe = runs(brain).onEnded(({ run }) => void this.#capture(run.id))
    brain.onStop(async () => {
      unsubscribe()
      await Promise.all(this.#taking.values())
      await this.#observing[Symbol.asyncDispose]()
    })
  }

  /** One pass over what is old. */
  letGo(): AsyncGenerator<void> {
    return letGo(this.#brain, this.versions)
  }

  /** Keeps the file's versions before it changes; gives what takes that back when it doesn't. */
  keep(run: RunContext, change: FileChange): Promise<() => void> {
    return this.#recordOf(run).files.keep(change)
  }

  /** Before a command runs. What this gives is called after it, and finds what has changed. */
  observe(run: RunContext, line: string, cwd: string): Promise<EndObserving> {
    return this.#recordOf(run).commands.begin(line, cwd)
  }

  /** What a run that is at work has changed by now, with its commands. */
  async changesOf({ id }: RunContext): Promise<FileChangeRecord[]> {
    await this.#records.get(id)?.commands.recorded()
    return this.#brain.store.runFileChanges.summarize(id).filter(hasEffect)
  }

  /** One for each folder in which a run that has ended changed files. They are taken at its end, or now if a crash prevented that. */
  async ofRun(runId: string): Promise<StoredCheckpoint[]> {
    const known = this.#taking.get(runId)
    if (known) return known
    const taking = this.#take(runId)
    this.#taking.set(runId, taking)
    try {
      return await taking
    } finally {
      this.#taking.delete(runId)
    }
  }

  async #take(runId: string): Promise<StoredCheckpoint[]> {
    const { fileCheckpoints, runFileChanges, runs: stored } = this.#brain.store
    const run = stored.get(runId)
    if (!run?.finishedAt) return []
    await this.#records.get(runId)?.commands.finish()
    this.#records.delete(runId)
    const conversationKey = sidebarKeyOf(run)
    const checkpoints: StoredCheckpoint[] = []
    for (const [root, changes] of Map.groupBy(runFileChanges.summarize(runId).filter(hasEffect), (change) => change.root)) {
      // Nothing is known of these files but that they changed.
      if (changes.every(({ kind }) => kind === 'command')) continue
      let checkpoint = fileCheckpoints.forRun(runId, root)
      if (!checkpoint) {
        checkpoint = await takeCheckpoint(this.versions, { runId, botId: run.botId, conversationKey }, root, changes)
        fileCheckpoints.create(checkpoint)
      }
      checkpoints.push(checkpoint)
    }
    return checkpoints
  }

  #recordOf(run: RunContext): RunRecord {
    const known = this.#records.get(run.id)
    if (known) return known
    const files = new Recorder(this.#brain, this.versions, run, this.#teller(run))
    const failed = (error: unknown): void => logFault(this.#brain, { module: 'files', event: 'command_not_observed', runId: run.id }, error)
    const record = { files, commands: new CommandObserver({ runId: run.id, observing: this.#observing, recorder: files, failed }) }
    this.#records.set(run.id, record)
    return record
  }

  /** Notes with the run's reply whether its changes can be taken back. */
  async #capture(runId: string): Promise<void> {
    const { fileCheckpoints, runs: stored } = this.#brain.store
    try {
      const [first] = await this.ofRun(runId)
      if (first && stored.get(runId)?.messageId) fileCheckpoints.saveCapture(runId, { state: 'retained', checkpointId: first.id, reason: null })
    } catch (error) {
      logFault(this.#brain, { module: 'files', event: 'checkpoint_failed', runId }, error)
      if (stored.get(runId)?.messageId) fileCheckpoints.saveCapture(runId, { state: 'skipped', reason: 'capture_failed' })
    }
  }

  /** Tells of a run's changes at once and then no more than once a second; the last one is always told. */
  #teller({ id: runId, request }: RunContext): () => void {
    const conversationKey = sidebarKeyOf({ botId: request.bot.id, groupId: request.cause?.groupId })
    return atMostEvery(TELL_MS, () => {
      if (!this.#brain.stopping.aborted) this.#brain.emit('changes.changed', { conversationKey, topicId: request.topicId, runId, reason: 'turn' })
    })
  }
}

export const services = defineService((brain) => new Checkpoints(brain))
