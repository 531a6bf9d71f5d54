import type { ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Run as RunRecord } from '#contract/runs/run.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { AgentInput } from '#platform/agent/run.ts'
import type { Emitter } from '#platform/base/event.ts'
import { ModelFailure } from '#platform/models/failure.ts'

import { logFault } from '../../log/fault.ts'
import type { RedactedStream } from '../../log/namedRedaction.ts'
import type { Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { Additions } from './additions.ts'
import { agentErrorCode } from './agentError.ts'
import type { Doing } from './doing.ts'
import type { Outlet, RunEnd } from './outlet.ts'
import { providerFailure } from './providerFailure.ts'
import type { RunRequest } from './runContext.ts'
import type { ModelChoice } from './runModel.ts'
import { sessionFile, type Sessions } from './sessions.ts'
import { whenRoom } from './whenRoom.ts'
import { work } from './work.ts'

/** A run that is stored. */
export interface StoredRun {
  readonly record: RunRecord
  readonly request: RunRequest
  readonly model: ModelChoice
  readonly outlet: Outlet
  readonly hasStarted: boolean
}

/** How a run ended, with the last reply. */
export type RunResult = RunEnd & { readonly text: string }

const writing: Doing = { phase: 'writing' }

/** Ends a run before its model thinks that it is done. */
class Finished extends Error {
  readonly stopReason: string

  constructor(stopReason: string) {
    super(stopReason)
    this.stopReason = stopReason
  }
}

/** One Bot's work on one thing, from its turn in the queue to its stored end. */
export class Run {
  readonly id: string
  readonly kind: RunRecord['kind']
  readonly botId: string
  readonly topicId: string
  /** Never fails. */
  readonly ended: Promise<RunResult>
  readonly outlet: Outlet
  readonly #brain: Brain
  readonly #sessions: Sessions
  readonly #stored: StoredRun
  readonly #additions: Additions
  readonly #changed: Pick<Emitter<Run>, 'fire'>
  readonly #stop = new AbortController()
  /** Nobody waits for its end any longer. */
  readonly #release = new AbortController()
  readonly #resolve: (result: RunResult) => void
  /** The part of the reply that is being written: its end is held back while it may be the beginning of a secret. */
  #part: RedactedStream
  /** Most start with what they were stored with; the others when their turn comes. */
  #hasStarted: boolean
  #isAnnounced = false
  #hasEnded = false
  #isLeaving = false
  #doing: Doing | undefined

  /** `changed` hears when it does something else. */
  constructor(brain: Brain, sessions: Sessions, stored: StoredRun, changed: Pick<Emitter<Run>, 'fire'>) {
    const { record, outlet, hasStarted } = stored
    this.id = record.id
    this.kind = record.kind
    this.botId = record.botId
    this.topicId = record.conversationId
    this.outlet = outlet
    this.#brain = brain
    this.#sessions = sessions
    this.#stored = stored
    this.#changed = changed
    this.#additions = new Additions(brain.store, (message) => outlet.show(message))
    this.#hasStarted = hasStarted
    this.#part = brain.redactor.stream()
    const { promise, resolve } = Promise.withResolvers<RunResult>()
    this.ended = promise
    this.#resolve = resolve
  }

  /** What it does now; nothing before it has begun. */
  get doing(): Doing | undefined {
    return this.#doing
  }

  get hasEnded(): boolean {
    return this.#hasEnded
  }

  /** It is to end, or is about to: from now on it should take a moment only. */
  get isLeaving(): boolean {
    return this.#isLeaving
  }

  /** The text so far of a reply that is being written. */
  textOf(messageId: string): string | undefined {
    return messageId === this.outlet.messageId ? this.outlet.text : undefined
  }

  /** Tells that the run is there. Comes before all else that is heard of it. */
  announce(): void {
    if (this.#isAnnounced) return
    this.#isAnnounced = true
    this.outlet.open()
    if (this.#hasStarted) this.outlet.running()
  }

  requireRoom(): void {
    this.#additions.requireRoom()
  }

  add(message: Message, input: AgentInput): void {
    this.#additions.add(message, input)
    this.outlet.show(message)
  }

  setMode(requestId: string, mode: ChatAdditionMode): Message {
    return this.#additions.setMode(requestId, mode)
  }

  /** Ends it at the person's wish, or only for now, so that whoever began it can let its work go on. */
  stop({ forNow = false } = {}): void {
    const { runs } = this.#brain.store
    if (!forNow) runs.requestUserStop(this.id)
    runs.recordStop(this.id, { code: forNow ? 'cancelled' : 'user_stopped' })
    this.#stop.abort()
    this.#leave()
    // One that still waits for its turn ends now and not when the others are done.
    if (runs.get(this.id)?.status === 'queued') void this.#end({ status: 'aborted', code: 'aborted' })
  }

  /** Ends it without what can't be brought to an end: what could not be stored is told as lost. */
  release(): void {
    this.#release.abort()
  }

  /** Answers once the run is over, or was released. */
  async execute(): Promise<void> {
    const { promise: released, resolve } = Promise.withResolvers<void>()
    this.#release.signal.addEventListener('abort', () => resolve(), { once: true })
    await Promise.race([this.#execute(), released.then(() => this.#end({ status: 'aborted', code: 'aborted' }))])
  }

  async #execute(): Promise<void> {
    const signal = AbortSignal.any([this.#stop.signal, this.#brain.stopping])
    try {
      signal.throwIfAborted()
      if (!this.#hasStarted) this.#start()
      const { stopReason, usage } = await work(this.#brain, this.#sessions, {
        ...this.#stored,
        onPiece: (piece) => {
          this.announce()
          if (piece.type === 'text') {
            this.#begin(writing)
            this.#write(this.#part.push(piece.text))
          } else if (piece.type === 'toolInput') {
            this.#begin({ phase: 'preparing_tool', tool: piece.name, characters: piece.characters })
          } else if (piece.type === 'toolCall') {
            this.#endPart()
          }
        },
        takeInput: (at) => {
          const input = this.#additions.take(at)
          const latest = input.at(-1)?.source
          if (latest !== undefined) {
            this.#endPart()
            this.outlet.answer(latest)
          }
          return input
        },
        finish: (reason) => this.#stop.abort(new Finished(reason)),
        begin: (doing) => this.#begin(doing),
      }, signal)
      this.#report()
      await this.#end({ status: 'done', stopReason, tokens: usage })
    } catch (error) {
      const { reason } = signal
      if (reason instanceof Finished) return await this.#end({ status: 'done', stopReason: reason.stopReason })
      if (signal.aborted) return this.#end({ status: 'aborted', code: 'aborted' })
      this.#report(error)
      await this.#end({ status: 'error', code: this.#log(error), provider: providerFailure(error, this.#brain.redactor) })
    }
  }

  #leave(): void {
    this.#isLeaving = true
    this.#changed.fire(this)
  }

  #begin(doing: Doing): void {
    if (doing === this.#doing) return
    this.#doing = doing
    this.outlet.doing(doing)
    this.#changed.fire(this)
  }

  #write(text: string): void {
    if (text) this.outlet.write(text)
  }

  #endPart(): void {
    this.#write(this.#part.finish())
    this.#part = this.#brain.redactor.stream()
    this.outlet.endPart()
  }

  /** For a run that had to wait for its turn. */
  #start(): void {
    if (!startStored(this.#brain, this.#stored.record)) this.#stop.abort()
    this.#stop.signal.throwIfAborted()
    this.announce()
    this.#hasStarted = true
    this.outlet.running()
  }

  #report(failure?: unknown): void {
    modelProviders(this.#brain).models.report(this.#stored.model, failure)
  }

  #log(error: unknown): AgentErrorCode {
    const code = agentErrorCode(error)
    const event = { module: 'run', event: 'run_failed', runId: this.id, code }
    if (code === 'internal') logFault(this.#brain, event, error)
    else this.#brain.logger.warn({ ...event, status: error instanceof ModelFailure ? error.status : undefined })
    return code
  }

  /** Stores the end, then tells it. */
  async #end(outcome: Outcome): Promise<void> {
    if (this.#hasEnded) return
    this.#hasEnded = true
    this.#leave()
    this.announce()
    this.#endPart()
    const { provider, id } = this.#stored.model
    const end = { stopReason: outcome.status, ...outcome, model: { provider, id } }
    let failure: AgentErrorCode | undefined
    try {
      // On a full disk the reply waits in memory.
      await whenRoom(this.#brain, this.id, AbortSignal.any([this.#brain.stopping, this.#release.signal]), () => this.#store(end))
    } catch (error) {
      // The next start ends it in the store; nobody can wait that long.
      failure = this.#log(error)
    }
    this.outlet.close(end, failure)
    this.#resolve({ ...end, text: this.outlet.text })
  }

  /** The whole reply and the run's end as one. */
  #store(end: RunEnd): void {
    const { store, stopping } = this.#brain
    store.database.transaction(() => {
      this.outlet.store(end)
      store.runs.finish(this.id, end.status, end.stopReason, end.status === 'done' ? null : end.code)
      // A stop of the brain still has to say that it was one.
      if (!stopping.aborted) store.runEvents.sealTerminal(this.id)
    })
    this.#additions.close(end.status !== 'done')
  }
}

type Outcome = RunEnd extends infer End ? (End extends RunEnd ? Omit<End, 'model' | 'stopReason'> & { readonly stopReason?: string } : never) : never

/** Starts a run unless it has ended before its turn. The session is named with it, so that its file goes when the run does. */
export function startStored({ store }: Brain, { id, conversationId, botId }: RunRecord): boolean {
  return store.database.transaction(() => {
    const hasStarted = store.runs.start(id)
    if (hasStarted) store.runs.session(id, sessionFile(conversationId, botId))
    return hasStarted
  })
}
