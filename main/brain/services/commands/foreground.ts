import { cutText } from '#contract/common/text.ts'
import type { ForegroundCommandState } from '#contract/execution/commandMethods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import type { Command } from './command.ts'

type Key = Pick<ForegroundCommandState, 'botId' | 'runId' | 'toolCallId'>

interface Waiting {
  readonly command: Command
  readonly promote: () => void
}

/** Pages know long ids only in part. */
const keyOf = ({ runId, toolCallId }: Key): string => JSON.stringify([runId, cutText(toolCallId, 200)])

/** Commands whose tool call waits for them. */
export class Foreground {
  readonly #brain: Brain
  /** Whether a Bot may leave another command running. */
  readonly #hasRoom: (botId: string) => boolean
  readonly #waiting = new Map<string, Waiting>()

  constructor(brain: Brain, hasRoom: (botId: string) => boolean) {
    this.#brain = brain
    this.#hasRoom = hasRoom
  }

  get(key: Key): ForegroundCommandState | null {
    const waiting = this.#waiting.get(keyOf(key))
    return waiting?.command.origin.botId === key.botId ? this.#stateOf(waiting.command, true) : null
  }

  /** Lets the tool call end, and the command go on. */
  promote(key: Key): void {
    const waiting = this.#waiting.get(keyOf(key))
    if (waiting?.command.origin.botId !== key.botId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_foreground_command')
    if (!this.#hasRoom(key.botId)) throw new RpcError(RpcErrorCodes.busy, 'background_limit')
    waiting.promote()
  }

  /** Answers when the command has ended, which it does at the latest with the signal or when its time is up, or goes on in the background. */
  async wait(command: Command, timeoutMs: number, signal: AbortSignal): Promise<'ended' | 'background'> {
    const { promise: promoted, resolve } = Promise.withResolvers<'background'>()
    const timer = setTimeout(() => void command.stop('time_limit'), timeoutMs)
    const onAbort = (): void => void command.stop('user')
    signal.addEventListener('abort', onAbort, { once: true })
    if (signal.aborted) onAbort()
    this.#waiting.set(keyOf(command.origin), { command, promote: () => resolve('background') })
    this.#tell(command, true)
    try {
      return await Promise.race([promoted, command.ended.then(() => 'ended' as const)])
    } finally {
      clearTimeout(timer)
      signal.removeEventListener('abort', onAbort)
      this.#waiting.delete(keyOf(command.origin))
      this.#tell(command, false)
    }
  }

  #tell(command: Command, isActive: boolean): void {
    this.#brain.emit('foregroundCommands.changed', this.#stateOf(command, isActive))
  }

  #stateOf({ origin: { botId, runId, toolCallId } }: Command, active: boolean): ForegroundCommandState {
    const hasRoom = this.#hasRoom(botId)
    return { botId, runId, toolCallId: cutText(toolCallId, 200), active, available: active && hasRoom, ...(active && !hasRoom && { reason: 'limit' }) }
  }
}
