import type { ForegroundCommandState } from '#contract/execution/commandMethods.ts'

import type { Brain } from '../../brain.ts'
import type { Command } from './command.ts'

type Key = Pick<ForegroundCommandState, 'botId' | 'runId' | 'toolCallId'>

interface Waiting {
  readonly command: Command
  readonly promote: () => void
}

const keyOf = ({ runId, toolCallId }: Key): string => JSON.stringify([runId, toolCallId])

/** Commands whose tool call waits for them. */
export class Foreground {
  readonly #brain: Brain
  readonly #waiting = new Map<string, Waiting>()

  constructor(brain: Brain) {
    this.#brain = brain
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

  #tell({ origin: { botId, runId, toolCallId } }: Command, active: boolean): void {
    this.#brain.emit('foregroundCommands.changed', { botId, runId, toolCallId, active, available: active })
  }
}
