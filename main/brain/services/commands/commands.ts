/*
 * Starts command lines for tool calls and follows each to its end. start() takes the leave of the
 * call, opens a log, begins to observe changes and hands the line to #spawn, which runs it in the
 * sandbox or, without rules, outside it. The caller gets the Command and decides how to wait for
 * it, while #record notes start and end in the audit log and then drops it from #running. That set
 * is what a stopping brain ends before it waits for the background.
 */
import { randomUUID } from 'node:crypto'

import { cutText } from '#contract/common/text.ts'
import { ChatDependencySchema } from '#contract/notices/notice.ts'
import { availability, type SandboxedCommand, type SandboxOptions, type SandboxRules, spawn, spawnUnconfined } from '#platform/sandbox/sandbox.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import type { ToolCall } from '../../tools/tool.ts'
import type { CommandLeave } from '../../tools/wants.ts'
import { commands as words } from '../../words/commands.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { services as factsOf } from '../facts/index.ts'
import { services as noticesOf } from '../notices/index.ts'
import { services as secretsOf } from '../secrets/index.ts'
import { Background } from './background.ts'
import { BlockedCommands } from './blocked.ts'
import { Command, type CommandOrigin, CommandOutput } from './command.ts'
import { CommandLog } from './commandLog.ts'
import { CommandEnvironment } from './environment.ts'
import { Foreground } from './foreground.ts'
import { foundNothing } from './foundNothing.ts'
import { Leftovers } from './leftovers.ts'
import { newLogFile } from './logFiles.ts'

const MAX_AUDITED = 2_000
const MAX_PROGRAMS = 20

export interface CommandOrder {
  readonly line: string
  readonly hasInput?: boolean
}

/** All commands that Bots run. */
export class Commands {
  readonly background: Background
  readonly blocked: BlockedCommands
  readonly foreground: Foreground
  readonly leftovers: Leftovers
  readonly #brain: Brain
  readonly #environment: CommandEnvironment
  readonly #running = new Set<Command>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#environment = new CommandEnvironment(brain)
    this.leftovers = new Leftovers(brain)
    this.blocked = new BlockedCommands(brain)
    this.background = new Background(brain)
    this.foreground = new Foreground(brain, (botId) => this.background.hasRoom(botId))
    factsOf(brain).addState((run) => words.state(this.background.stateFor(run)))
    brain.onStop(async () => {
      // A stop that fails must not keep the others from being waited for, so failures are settled
      // here and not thrown.
      await Promise.allSettled(Array.from(this.#running, (command) => command.stop('app_quit')))
      await this.background.settled()
    })
  }

  /** Starts what a tool call got leave for. */
  async start({ line, hasInput }: CommandOrder, run: RunContext, { id: toolCallId, leave, signal }: ToolCall): Promise<Command> {
    // The leave may name another line to start; without one the asked line runs. Observing, the
    // Command and the audit log use the asked line either way.
    const { cwd, rules, line: started = line, record } = await leave.command()
    const { request } = run
    const env = await secretsOf(this.#brain).environment(request.bot.id, leave.secrets)
    const origin: CommandOrigin = {
      botId: request.bot.id, conversationId: request.topicId, groupId: request.cause?.groupId ?? null, runId: run.id, toolCallId,
    }
    const failed = (event: string) => (error: unknown): void => logFault(this.#brain, { module: 'commands', event, runId: run.id }, error)
    // The last point where giving up leaves nothing behind: next come a log file, an observation
    // and a process, in this order.
    signal.throwIfAborted()
    const log = await CommandLog.create(newLogFile(this.#brain.dataDir, origin), failed('command_log_failed'))
    // What it changes can be seen and taken back.
    const endObserving = await checkpointsOf(this.#brain).observe(run, line, cwd)
    const output = new CommandOutput(log, this.#brain.redactor.stream(), failed('command_listener_failed'))
    const options = { cwd, env, hasInput, maxOutput: 0, onOutput: (text: string) => output.add(text) }
    // Until a Command exists nobody else would end the observation and the output, so a failed
    // start ends both here before the error reaches the caller.
    const process = await this.#spawn(started, rules, options, origin).catch(async (error: unknown) => {
      endObserving()
      await output.finish()
      throw error
    })
    // From here on the Command holds the output and endObserving. It gets the redacted line, which
    // #record copies into the audit log.
    const command = new Command({ origin, isConfined: rules !== undefined, line: this.#brain.store.redact(line), output, process, endObserving })
    this.#running.add(command)
    this.#record(command, cwd, record)
    // Later the signal is a matter of whoever waits for the command: in the background it outlives the run.
    if (signal.aborted) void command.stop('user')
    return command
  }

  async #spawn(line: string, rules: SandboxRules | undefined, options: Omit<SandboxOptions, 'writable'>, origin: CommandOrigin): Promise<SandboxedCommand> {
    const { path } = this.#environment
    if (!rules) {
      await this.#tellLack(origin)
      return spawnUnconfined(line, { ...options, env: { ...options.env, ...path } })
    }
    const confined = await this.#environment.confined(rules, options.cwd, origin)
    // Later entries win: PATH replaces one among the secrets, and the confined variables, such as
    // GIT_CONFIG_GLOBAL, replace both.
    return spawn(line, { ...confined.rules, ...options, env: { ...options.env, ...path, ...confined.variables } })
  }

  /** Names what would protect this computer from the command, once in each topic. */
  async #tellLack({ conversationId, runId }: CommandOrigin): Promise<void> {
    const isolation = await availability()
    // A reason that the schema doesn't accept leaves the dependency undefined, and then nothing is
    // told.
    const { data: dependency } = ChatDependencySchema.safeParse(isolation.available ? undefined : isolation.reason)
    const known = this.#brain.store.notices.listDependencies(conversationId)
    if (!dependency || known.some((notice) => notice.dependency === dependency)) return
    noticesOf(this.#brain).tellDependency({ id: randomUUID(), conversationId, runId, dependency, createdAt: new Date().toISOString() })
  }

  /** Follows the command to its end in the activity log. */
  #record(command: Command, cwd: string, { programs: started = [], commandReads = [], commandWrites = [], ...record }: CommandLeave['record'] = {}): void {
    const { botId, runId, toolCallId, conversationId } = command.origin
    // They come from the line, which may hold what nobody is to read.
    const { redact } = this.#brain.store
    // Redacting comes before cutting, since a secret cut in half would no longer be recognised.
    // Names that end up empty are dropped, after the first 20 were taken.
    const programs = started.slice(0, MAX_PROGRAMS).map((name) => cutText(redact(name), 200)).filter(Boolean)
    // A failed entry is only logged. If it threw, start() would reject although the process
    // already runs, and the entry at the end would become an unhandled rejection.
    const append = (kind: 'exec.started' | 'exec.finished', detail: object): void => {
      try {
        this.#brain.store.audit.append({ botId, runId, kind, detail: { toolCallId, conversationId, toolName: 'run_command', programs, ...detail } })
      } catch (error) {
        logFault(this.#brain, { module: 'commands', event: 'command_not_recorded', runId }, error)
      }
    }
    append('exec.started', {
      ...record, commandReads: commandReads.map(redact), commandWrites: commandWrites.map(redact),
      command: cutText(command.line, MAX_AUDITED), cwd: cutText(cwd, 200), ...(!command.isConfined && { outsideSandbox: true }),
    })
    const ended = ({ exitCode, stopped, durationMs }: { exitCode: number | null; stopped: boolean; durationMs: number }): void =>
      append('exec.finished', {
        exitCode, stopped, durationMs, timedOut: stopped && command.stopReason === 'time_limit', ...(foundNothing(command.line, exitCode) && { noMatches: true }),
      })
    // An end that rejects is recorded too, with exit code null and 0 ms. Both ways lead through
    // the finally, or #running would keep commands that are long gone.
    command.ended.then(ended, () => ended({ exitCode: null, stopped: false, durationMs: 0 })).finally(() => this.#running.delete(command))
  }
}
