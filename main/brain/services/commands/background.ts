/*
 * Keeps commands alive after their tool call has returned, up to a stored end. `adopt` writes the
 * record, remembers a Job and starts `#follow`, which sets the time limit, looks after the Job
 * while it runs, stores how it ended and only then hands it to the continuations. The store holds
 * what outlasts the process and `#jobs` what only this process knows; `#shown` lays the second
 * over the first for whoever reads. The record has to exist before anything is told, because each
 * event is read back from the store.
 */
import type { BackgroundCommand, BackgroundCommandRecord, BackgroundStopReason } from '#contract/execution/backgroundCommand.ts'
import { cutText } from '#contract/common/text.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { ExecError } from '#platform/base/execError.ts'
import { sleep } from '#platform/base/wait.ts'
import type { CommandQuery, StoredBackgroundCommand } from '#store/runs/backgroundCommandsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { commands as words } from '../../words/commands.ts'
import type { Command, CommandOrigin } from './command.ts'
import { Continuations } from './continuations.ts'
import { Job } from './job.ts'

/**
 * How often `report` looks for ports while it waits for a command to serve.
 */
const LOOK_MS = 100
/**
 * Applies when the settings name no limit.
 */
const DEFAULT_MINUTES = 120
/**
 * Counts the commands of all Bots together, so a Bot with none of its own can still find no room.
 */
const MAX_RUNNING = 32
const MAX_RUNNING_OF_BOT = 8
/** Of older ones only what is stored is shown. */
const MAX_REMEMBERED = 200

/** Commands that go on after the tool call that started them. */
export class Background {
  readonly #brain: Brain
  readonly #continuations: Continuations
  /**
   * Holds running and ended ones in the order of their adoption, on which `#remember` relies to
   * forget the oldest first.
   */
  readonly #jobs = new Map<string, Job>()
  /** Until an end is stored. */
  readonly #following = new Map<string, Promise<void>>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#continuations = new Continuations(brain, (job) => this.#tell(job))
  }

  /** Whether a Bot may leave another command running. */
  hasRoom(botId: string): boolean {
    // The answer holds only for this moment, which is why `adopt` asks again.
    const running = this.#running
    return running.length < MAX_RUNNING && running.filter(({ command }) => command.origin.botId === botId).length < MAX_RUNNING_OF_BOT
  }

  /** Takes over a command from the tool call that started it. */
  adopt(command: Command, { isPromoted = false } = {}): Job {
    const { id, origin, line, startedAt, output } = command
    // Thrown before anything is stored or remembered, so a refused command leaves no trace here.
    if (!this.hasRoom(origin.botId)) throw new ExecError('busy')
    const { store } = this.#brain
    // Not wrapped in `#store`: if the record can't be written, the caller gets the error and
    // nothing is adopted.
    store.backgroundCommands.insert({
      id, ...origin, toolCallId: cutText(origin.toolCallId, 200), command: cutText(line, 500), logPath: output.log.path, startedAt: startedAt.toISOString(),
    })
    const job = new Job(command, isPromoted)
    job.continuation = this.#continuations.planFor(origin)
    this.#remember(job)
    this.#audit(job, isPromoted ? 'exec.promoted_to_background' : 'exec.background.started')
    // The entry is deleted in a later microtask even if the command ends at once, so the deletion
    // can't come before the `set`.
    this.#following.set(id, this.#follow(job).finally(() => this.#following.delete(id)))
    this.#tell(job)
    return job
  }

  find(id: string, { botId, conversationId }: Pick<CommandOrigin, 'botId' | 'conversationId'>): Job | undefined {
    const job = this.#jobs.get(id)
    // A command of another Bot or topic looks the same as an unknown one. Ended commands are found
    // too, while they are remembered.
    return job?.command.origin.botId === botId && job.command.origin.conversationId === conversationId ? job : undefined
  }

  /** Where the commands of a topic serve something. */
  portsOf(place: Pick<CommandOrigin, 'botId' | 'conversationId'>): number[] {
    return this.#runningIn(place).flatMap(({ ports }) => ports)
  }

  /** What the model of a run has to know: the commands of its topic that run, and those that have ended since it was last told. */
  stateFor(run: RunContext): { readonly running: readonly Job[]; readonly ended: readonly StoredBackgroundCommand[] } {
    const { bot, topicId } = run.request
    // An end whose record is gone from the store is left out.
    const ended = this.#continuations.newsFor(run).flatMap(({ id }) => this.#brain.store.backgroundCommands.get(id) ?? [])
    return { running: this.#runningIn({ botId: bot.id, conversationId: topicId }), ended }
  }

  /** What a command has printed and how it stands, for the model: at its end, after a while, or as soon as it `serves`. */
  async report(job: Job, waitMs: number, signal: AbortSignal, { serves = false } = {}): Promise<string> {
    const { command } = job
    const ended = command.ended.catch(() => undefined)
    const isOver = new AbortController()
    void ended.then(() => isOver.abort())
    // Either the command's end or the caller's signal cuts the wait short.
    const wakes = AbortSignal.any([isOver.signal, signal])
    // Measured by a clock that doesn't jump when the system time is set. With `serves` and 250 ms
    // to wait it sleeps 100, 100 and about 50 ms; otherwise it sleeps once for the whole time. An
    // aborted sleep rejects, which is swallowed because the loop condition sees the abort.
    for (const until = performance.now() + waitMs; performance.now() < until && !wakes.aborted;) {
      if (serves && job.ports.length > 0) break
      const leftMs = until - performance.now()
      // Nobody tells when a command begins to serve.
      await sleep(serves ? Math.min(leftMs, LOOK_MS) : leftMs, wakes).catch(() => {})
    }
    // Taking empties what is unread, so the next report begins where this one stopped.
    const output = command.output.take().output.trimEnd() || words.nothingNew
    // Awaits the end only when it is known to have come; otherwise this would wait for as long as
    // the command runs.
    const end = isOver.signal.aborted ? await ended : undefined
    if (!end) return `${output}\n${words.running(job, command.output.log.path)}`
    return `${output}\n${end.stopped ? words.stopped : words.ended(end)}`
  }

  list(botId: string, limit?: number, conversationId?: string): BackgroundCommand[] {
    return this.#shown(this.#brain.store.backgroundCommands.list(botId, limit, conversationId))
  }

  page(query: CommandQuery): BackgroundCommandRecord[] {
    return this.#shown(this.#brain.store.backgroundCommands.page(query))
  }

  get(botId: string, id: string): BackgroundCommand {
    const [command] = this.#shown([this.record(botId, id)])
    if (!command) throw new TypeError('Shown commands are as many as stored ones')
    return command
  }

  record(botId: string, id: string): StoredBackgroundCommand {
    const record = this.#brain.store.backgroundCommands.get(id)
    // Covers a missing record as well as one of another Bot, with the same error for both.
    if (record?.botId !== botId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_background_command')
    return record
  }

  /** Nothing of it runs any more by the answer. */
  async stop(botId: string, id: string, reason: BackgroundStopReason): Promise<BackgroundCommand> {
    this.record(botId, id)
    // A command without a Job is passed over and its stored state returned. For the others the
    // second wait matters: it lasts until the end is stored, so that `get` returns the final
    // state.
    await this.#jobs.get(id)?.command.stop(reason)
    await this.#following.get(id)
    return this.get(botId, id)
  }

  continue(botId: string, id: string): BackgroundCommand {
    this.record(botId, id)
    const job = this.#jobs.get(id)
    // Commands of an earlier process, or ones forgotten since, still have a record but no Job that
    // could go on.
    if (!job) throw new RpcError(RpcErrorCodes.busy, 'background_continuation_unavailable')
    this.#continuations.continueByHand(job)
    return this.get(botId, id)
  }

  /** All that ended is stored by then. */
  async settled(): Promise<void> {
    // Waits for those followed at the time of the call, not for any adopted later.
    await Promise.all(this.#following.values())
  }

  get #running(): Job[] {
    return Array.from(this.#jobs.values()).filter(({ hasEnded }) => !hasEnded)
  }

  #runningIn({ botId, conversationId }: Pick<CommandOrigin, 'botId' | 'conversationId'>): Job[] {
    return this.#running.filter(({ command: { origin } }) => origin.botId === botId && origin.conversationId === conversationId)
  }

  async #follow(job: Job): Promise<void> {
    const { command } = job
    const { store, activity } = this.#brain
    const endWork = activity.begin()
    // Read once, so a changed setting applies to commands adopted after it.
    const limitMs = (store.settings.get().backgroundCommandLimitMinutes ?? DEFAULT_MINUTES) * 60_000
    // Counts from the start of the command, not from its adoption: one promoted after 5 minutes
    // has 115 of 120 left. If the time is already over, the timer fires at once.
    const timer = setTimeout(() => void command.stop('time_limit'), Math.max(0, limitMs - (Date.now() - command.startedAt.getTime())))
    await job.follow((hasChanged) => this.#look(job, hasChanged))
    const end = await command.ended.catch(() => undefined)
    clearTimeout(timer)
    // Set before storing, so the place becomes free for another command even if the store fails.
    job.hasEnded = true
    const stopReason = end?.stopped ? command.stopReason ?? 'user' : null
    // Exit code 4 gives `exited`, a stop at the time limit gives `stopped`, and an end that was
    // rejected or has no exit code gives `failed`.
    const status = stopReason ? 'stopped' : end?.exitCode == null ? 'failed' : 'exited'
    this.#store(job, () => {
      store.backgroundCommands.finish(job.id, { status, stopReason, exitCode: end?.exitCode ?? null })
      if (status !== 'exited') this.#audit(job, 'exec.background.stopped', stopReason ?? 'failed')
    })
    // Comes after the attempt to store the end, so that a continuation can read the finished
    // record.
    this.#continuations.ended(job, stopReason)
    this.#tell(job)
    endWork()
  }

  async #look(job: Job, hasChanged: boolean): Promise<void> {
    const lost = this.#lostPlace(job.command.origin)
    // Not awaited, so that this look can finish. Later looks may ask again; the first reason
    // stays.
    if (lost) void job.command.stop(lost)
    if (job.ports.length > 0) job.command.serves()
    if (!hasChanged) return
    const processes = await job.command.process.processes()
    // An empty list leaves the last known processes in the record.
    if (processes.length > 0) {
      // The time of writing, taken after the listing, so each listed process had started by then.
      const started = new Date().toISOString()
      this.#store(job, () => {
        this.#brain.store.backgroundCommands.setProcesses(job.id, { group: job.command.process.pid, processes: processes.map((pid) => ({ pid, started })) })
      })
    }
    this.#tell(job)
  }

  /** Whether the place is gone that a command belongs to. */
  #lostPlace({ botId, conversationId, groupId }: CommandOrigin): BackgroundStopReason | undefined {
    const { bots, topics, groups } = this.#brain.store
    const bot = bots.get(botId)
    // The order decides the reason: with both Bot and topic gone it is `bot_archived`.
    if (!bot || bot.archivedAt) return 'bot_archived'
    if (!topics.get(conversationId)) return 'chat_deleted'
    // Outside a group there is nothing to leave. A deleted group counts as left, since no member
    // is found in it.
    return groupId === null || groups.get(groupId)?.members.some((member) => member.botId === botId) ? undefined : 'left_group'
  }

  #remember(job: Job): void {
    this.#jobs.set(job.id, job)
    // Goes from the oldest on and skips running ones, so the 201st command pushes out the oldest
    // that has ended. Deleting from a Map while walking it is allowed.
    for (const { id, hasEnded } of this.#jobs.values()) {
      if (this.#jobs.size <= MAX_REMEMBERED) return
      if (hasEnded) this.#jobs.delete(id)
    }
  }

  #tell(job: Job): void {
    // The record is read inside the callback, so a failure to find it is logged instead of ending
    // `#follow`.
    this.#store(job, () => this.#brain.emit('backgroundCommands.changed', this.get(job.command.origin.botId, job.id)))
  }

  /** A command goes on, whether or not somebody can write that down. */
  #store(job: Job, work: () => void): void {
    // Catches only what is thrown directly; work that returns a promise would fail past it.
    try {
      work()
    } catch (error) {
      logFault(this.#brain, { module: 'commands', event: 'background_command_not_stored', commandId: job.id }, error)
    }
  }

  #audit({ id, command: { origin, line } }: Job, kind: 'exec.background.started' | 'exec.background.stopped' | 'exec.promoted_to_background', reasonCode?: string): void {
    const { botId, runId, conversationId, toolCallId } = origin
    const detail = { conversationId, toolCallId, backgroundCommandId: id, command: cutText(line, 500), ...(reasonCode && { reasonCode }) }
    this.#brain.store.audit.append({ botId, runId, kind, detail })
  }

  /** With what only this process knows. */
  #shown<Stored extends StoredBackgroundCommand>(commands: readonly Stored[]): (Omit<Stored, 'logPath'> & BackgroundCommand)[] {
    // Asks once for all commands instead of once for each.
    const continuations = this.#brain.store.backgroundCommands.continuations(commands.map(({ id }) => id))
    return commands.map(({ logPath: _path, ...command }) => {
      const continuationRunId = continuations.get(command.id)
      const job = this.#jobs.get(command.id)
      // The order of the spreads matters: defaults for commands without a Job, then the live
      // facts, then the run that resumed, which overrides the Job's own continuation.
      return { ...command, ports: [], portsVisible: true, ...job?.facts, ...(continuationRunId !== undefined && { continuation: 'resumed', continuationRunId }) }
    })
  }
}
