import { randomUUID } from 'node:crypto'

import type { BackgroundStopReason } from '#contract/execution/backgroundCommand.ts'
import { Emitter, type Event } from '#platform/base/event.ts'
import { BoundedText } from '#platform/sandbox/output.ts'
import type { CommandEnd, SandboxedCommand } from '#platform/sandbox/sandbox.ts'

import type { RedactedStream } from '../../../log/namedRedaction.ts'
import type { EndObserving } from '../checkpoints/commandObserver.ts'
import type { CommandLog } from './commandLog.ts'

/** The tool call that started a command. */
export interface CommandOrigin {
  readonly botId: string
  readonly conversationId: string
  readonly groupId: string | null
  readonly runId: string
  readonly toolCallId: string
}

/** What a model reads at once: the beginning and the end. */
const MAX_READ = 24_000
/** Pages get the output in steps, and of each no more than somebody could read. */
const SHOWN_EACH_MS = 100
const MAX_SHOWN = 16_000

/** What a command prints, without secrets: for the model, for whoever watches, and for the log. */
export class CommandOutput {
  readonly log: CommandLog
  readonly #redacted: RedactedStream
  readonly #shown: Emitter<string>
  #unread = new BoundedText(MAX_READ)
  #unshown: BoundedText | undefined
  #timer: NodeJS.Timeout | undefined
  #lines = 0

  constructor(log: CommandLog, redacted: RedactedStream, failed: (error: unknown) => void) {
    this.log = log
    this.#redacted = redacted
    this.#shown = new Emitter(failed)
  }

  /** The next piece; of much output at once only a part. */
  get onShown(): Event<string> {
    return this.#shown.event
  }

  get lines(): number {
    return this.#lines
  }

  /** What the model hasn't read yet. */
  take(): ReturnType<BoundedText['result']> {
    const unread = this.#unread.result()
    this.#unread = new BoundedText(MAX_READ)
    return unread
  }

  add(text: string): void {
    this.#pass(this.#redacted.push(text))
  }

  async finish(): Promise<void> {
    this.#pass(this.#redacted.finish())
    this.#show()
    await this.log.close()
  }

  #pass(text: string): void {
    if (!text) return
    this.#unread.add(text)
    this.log.add(text)
    for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) this.#lines++
    this.#unshown ??= new BoundedText(MAX_SHOWN)
    this.#unshown.add(text)
    this.#timer ??= setTimeout(() => this.#show(), SHOWN_EACH_MS)
  }

  #show(): void {
    clearTimeout(this.#timer)
    const text = this.#unshown?.result().output
    this.#timer = this.#unshown = undefined
    if (text) this.#shown.fire(text)
  }
}

interface CommandFacts extends Pick<Command, 'origin' | 'isConfined' | 'line' | 'output' | 'process'> {
  readonly endObserving: EndObserving
}

/** A command at work, from its start to the end of everything that it started. */
export class Command {
  readonly id = randomUUID()
  readonly origin: CommandOrigin
  readonly isConfined: boolean
  /** As the model wrote it, without secrets. */
  readonly line: string
  readonly startedAt = new Date()
  readonly output: CommandOutput
  readonly process: SandboxedCommand
  /** All of its output is in the log by then. */
  readonly ended: Promise<CommandEnd>
  readonly #endObserving: EndObserving
  #stopReason: BackgroundStopReason | undefined

  constructor({ origin, isConfined, line, output, process, endObserving }: CommandFacts) {
    this.origin = origin
    this.isConfined = isConfined
    this.line = line
    this.output = output
    this.process = process
    this.#endObserving = endObserving
    this.ended = this.#follow()
    this.ended.catch(() => {})
  }

  /** From now on people work with it, and what changes in the folders is as likely theirs. */
  serves(): void {
    this.#endObserving()
  }

  /** Why it was stopped; nothing while it runs or when it ended by itself. */
  get stopReason(): BackgroundStopReason | undefined {
    return this.#stopReason
  }

  /** The first reason counts. */
  async stop(reason: BackgroundStopReason): Promise<void> {
    this.#stopReason ??= reason
    await this.process.stop()
  }

  async #follow(): Promise<CommandEnd> {
    try {
      const end = await this.process.ended
      this.#endObserving(end.stopped ? 'stopped' : undefined)
      return end
    } finally {
      this.#endObserving()
      await this.output.finish()
    }
  }
}
