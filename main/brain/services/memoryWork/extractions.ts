import { errorCode } from '#platform/base/systemError.ts'

import type { Brain } from '../../brain.ts'
import { agentErrorCode } from '../../engine/agentError.ts'
import { isDaySpent } from './budget.ts'
import { extract } from './extraction.ts'

/** A conversation that has rested for so long counts as over. */
const IDLE_MS = 10 * 60_000
/** While the day's budget is spent, or a model doesn't answer. */
const LATER_MS = 30 * 60_000

/** Learns from conversations once they are over, one after another. */
export class Extractions {
  readonly #brain: Brain
  #timer: NodeJS.Timeout | undefined
  #work: Promise<void> | undefined

  constructor(brain: Brain) {
    this.#brain = brain
    brain.onStop(async () => {
      clearTimeout(this.#timer)
      await this.#work
    })
    this.#plan()
  }

  /** A Bot has answered in its topic, which may go on. */
  answered(botId: string, topicId: string): void {
    this.#brain.store.memoryExtractions.wait(botId, topicId)
    if (!this.#work) this.#plan()
  }

  #plan(earliest = 0): void {
    clearTimeout(this.#timer)
    const since = this.#brain.store.memoryExtractions.waitingSince()
    if (since === undefined || this.#brain.stopping.aborted) return
    const inMs = Math.max(earliest, Date.parse(since) + IDLE_MS - Date.now())
    this.#timer = setTimeout(() => {
      this.#work = this.#next().then((pause) => {
        this.#work = undefined
        this.#plan(pause)
      })
    }, inMs)
  }

  /** Looks through the one that waits longest, and says how long to wait before the next. */
  async #next(): Promise<number> {
    const { store, stopping, activity, logger } = this.#brain
    if (isDaySpent(store)) return LATER_MS
    const waiting = store.memoryExtractions.next(new Date(Date.now() - IDLE_MS).toISOString())
    if (!waiting) return 0
    const { botId, conversationId } = waiting
    const task = { task: 'memory_extraction' as const, subject: botId }
    const end = activity.begin()
    try {
      await extract(this.#brain, waiting, stopping)
      if (store.backgroundFailures.succeeded(task)) this.#brain.emit('inbox.changed', {})
      this.#brain.emit('memory.status.changed', { botId })
      return 0
    } catch (error) {
      store.memoryExtractions.wait(botId, conversationId)
      if (stopping.aborted) return 0
      const reasonCode = reasonOf(error)
      logger.warn({ module: 'memory', event: 'extraction_failed', botId, code: reasonCode })
      store.backgroundFailures.failed({ ...task, reasonCode }, store.bots.get(botId)?.name)
      this.#brain.emit('inbox.changed', {})
      this.#brain.emit('memory.status.changed', { botId })
      return LATER_MS
    } finally {
      end()
    }
  }
}

/** A code that pages have words for. */
export function reasonOf(error: unknown): string {
  const code = agentErrorCode(error)
  if (code !== 'internal') return code
  return error instanceof Error && /^[a-z_]{1,64}$/.test(error.message) ? error.message : String(errorCode(error) ?? 'failed').toLowerCase()
}
