import { randomUUID } from 'node:crypto'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Session } from '#platform/agent/session.ts'
import { Emitter, type Event } from '#platform/base/event.ts'

import { logFault } from '../../log/fault.ts'
import { defineService, type Brain } from '../brain.ts'
import { asMember } from '../services/groups/asMember.ts'
import { refuseAll, type Authorize } from './authorization.ts'
import { Run, type RunResult, startStored } from './run.ts'
import type { RunRequest } from './runContext.ts'
import { chooseModel, isUsable } from './runModel.ts'
import { sessionFile, Sessions } from './sessions.ts'
import { WorkQueue } from './workQueue.ts'

/** Lets Bots work: each on one thing at a time in a topic. */
class Runs {
  readonly #brain: Brain
  readonly #sessions: Sessions
  readonly #queue = new WorkQueue()
  readonly #active = new Map<string, Run>()
  readonly #started: Emitter<Run>
  readonly #changed: Emitter<Run>
  readonly #ended: Emitter<{ readonly run: Run; readonly result: RunResult }>
  /** Whoever knows the permissions puts itself here. */
  authorize: Authorize = refuseAll

  constructor(brain: Brain) {
    this.#brain = brain
    this.#sessions = new Sessions(brain)
    const failed = (error: unknown): void => logFault(brain, { module: 'run', event: 'run_listener_failed' }, error)
    this.#started = new Emitter(failed)
    this.#changed = new Emitter(failed)
    this.#ended = new Emitter(failed)
    brain.onStop(() => this.#stop())
  }

  get onStarted(): Event<Run> {
    return this.#started.event
  }

  /** A run does something else than before. */
  get onChanged(): Event<Run> {
    return this.#changed.event
  }

  /** The run's end is stored and told by then. */
  get onEnded(): Event<{ readonly run: Run; readonly result: RunResult }> {
    return this.#ended.event
  }

  /**
   * Stores a run and lets it have its turn. Inside a transaction it begins once that has committed, so what the caller
   * stores beside it is there with the run or not at all.
   */
  start(given: RunRequest): Run {
    if (this.#brain.stopping.aborted) throw new RpcError(RpcErrorCodes.closed, 'brain_stopping')
    const request = asMember(this.#brain, given)
    const { store } = this.#brain
    const { kind, bot, topicId, cause = {}, messageId = null } = request
    return store.database.transaction(() => {
      const model = request.model ?? chooseModel(this.#brain, bot, topicId, cause)
      if (!isUsable(this.#brain, model)) throw new RpcError(RpcErrorCodes.noModel, 'no_model')
      const waiting = request.id === undefined ? undefined : store.runs.get(request.id)
      const record = waiting ?? store.runs.create({
        id: request.id ?? randomUUID(), botId: bot.id, conversationId: topicId, kind, messageId,
        userMessageId: null, groupId: null, taskId: null, cycleId: null, automatic: false, parentRunId: null, afterRunId: null,
        ancestry: null, triggerKey: null, ...cause,
      })
      const outlet = request.outlet(record)
      const hasStarted = !this.#queue.isBusy(sessionFile(topicId, bot.id)) && startStored(this.#brain, record)
      const run = new Run(this.#brain, this.#sessions, { record, request, model, outlet, hasStarted }, this.#changed)
      store.database.afterCommit(() => this.#enqueue(run))
      return run
    })
  }

  /** Ends a run at the person's wish; one that has ended already stays as it is. */
  abort(runId: string): void {
    this.#active.get(runId)?.stop()
  }

  /** Those that work or wait for their turn, oldest first. One that has just ended may still be among them. */
  get active(): readonly Run[] {
    return [...this.#active.values()]
  }

  /** Works on what a Bot remembers of a topic, in its turn: no run is at work there meanwhile. */
  withSession<Result>(botId: string, topicId: string, use: (session: Session) => Promise<Result>): Promise<Result> {
    const { promise, resolve, reject } = Promise.withResolvers<Result>()
    this.#queue.add(sessionFile(topicId, botId), () => this.#sessions.openLatest(botId, topicId).then(use).then(resolve, reject))
    return promise
  }

  /** Their files are gone; the stored messages tell the Bots what these knew. */
  forgetSessions(files: readonly string[]): void {
    this.#sessions.forget(files)
  }

  find(runId: string): Run | undefined {
    return this.#active.get(runId)
  }

  #enqueue(run: Run): void {
    const end = this.#brain.activity.begin()
    this.#active.set(run.id, run)
    // The sender has its answer first, and the model its request.
    setImmediate(() => setImmediate(() => run.announce()))
    this.#queue.add(sessionFile(run.topicId, run.botId), async () => {
      if (!run.hasEnded) this.#started.fire(run)
      try {
        await run.execute()
      } catch (error) {
        // Nobody could be told how it ended; the topic must go on.
        logFault(this.#brain, { module: 'run', event: 'run_end_failed', runId: run.id }, error)
      }
      this.#active.delete(run.id)
      end()
    })
    void run.ended.then((result) => this.#ended.fire({ run, result }))
  }

  async #stop(): Promise<void> {
    const interrupted = [...this.#active.keys()]
    await this.#queue.settled()
    const { runs, runEvents } = this.#brain.store
    runs.markInterrupted(interrupted)
    for (const id of interrupted) runEvents.sealTerminal(id)
  }
}

export const runs = defineService((brain) => new Runs(brain))
