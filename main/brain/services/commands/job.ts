import { isDeepStrictEqual } from 'node:util'

import type { BackgroundCommand } from '#contract/execution/backgroundCommand.ts'
import { sleep } from '#platform/base/wait.ts'

import type { Command } from './command.ts'

const MAX_PORTS = 16
const FIRST_LOOK_MS = 200
const LONGEST_MS = 3_000

type Live = Pick<BackgroundCommand, 'promoted' | 'continuation' | 'continuationFailed' | 'continuationPending' | 'ports' | 'outputLines'>

/** A command that goes on in the background, with what only this process knows of it. */
export class Job {
  readonly command: Command
  readonly isPromoted: boolean
  hasEnded = false
  /** What comes of its end. */
  continuation: NonNullable<BackgroundCommand['continuation']> = 'none'
  continuationFailed = false
  /** It has ended, and its Bot is to learn of it soon. */
  isContinuationPending = false
  #ports: readonly number[] = []

  constructor(command: Command, isPromoted: boolean) {
    this.command = command
    this.isPromoted = isPromoted
  }

  get id(): string {
    return this.command.id
  }

  /** Where programs of this computer reach what the command serves. */
  get ports(): readonly number[] {
    return this.#ports
  }

  get facts(): Live {
    return {
      ports: [...this.#ports],
      outputLines: this.command.output.lines,
      promoted: this.isPromoted,
      continuation: this.continuation,
      continuationFailed: this.continuationFailed,
      continuationPending: this.isContinuationPending,
    }
  }

  /** Looks at what the command does until it has ended, often at first. */
  async follow(look: (hasChanged: boolean) => Promise<void>): Promise<void> {
    const ended = new AbortController()
    const { process } = this.command
    const onEnd = (): void => ended.abort()
    process.ended.then(onEnd, onEnd)
    let lines = -1
    for (let waitMs = FIRST_LOOK_MS; !ended.signal.aborted; waitMs = Math.min(waitMs * 1.5, LONGEST_MS)) {
      await sleep(waitMs, ended.signal).catch(() => {})
      const ports = ended.signal.aborted ? [] : await this.#reachablePorts().catch(() => [])
      const hasChanged = lines !== this.command.output.lines || !isDeepStrictEqual(ports, this.#ports)
      lines = this.command.output.lines
      this.#ports = ports
      await look(hasChanged)
    }
  }

  async #reachablePorts(): Promise<number[]> {
    const { process } = this.command
    const listening = await process.ports()
    if (listening.some(({ isExposed }) => isExposed)) void this.command.stop('exposed')
    return Promise.all(listening.slice(0, MAX_PORTS).map(({ port }) => process.publish(port)))
  }
}
