/*
 * Kills background commands that the store still lists as running when the brain starts, and keeps
 * track of those whose end couldn't be confirmed. The constructor sets #endAll going without
 * waiting for it; it marks every leftover as stopped, tells the topics, and then looks at the
 * unconfirmed ones again after growing waits. The pause goes from retrying to null once all are
 * confirmed, or to stuck when the retries are used up, and each change is emitted.
 */
import type { SystemEvent } from '#contract/chat/systemEvent.ts'
import type { CommandPause } from '#contract/runtime/methods.ts'
import { sleep } from '#platform/base/wait.ts'
import type { CommandProcesses, StoredBackgroundCommand } from '#store/runs/backgroundCommandsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import { processAlive, recordedProcessAlive } from '../../../startup/processes.ts'
import type { Brain } from '../../brain.ts'
import { commands as words } from '../../words/commands.ts'

type Leftover = StoredBackgroundCommand & CommandProcesses

const END_MS = 3_000
const LOOK_MS = 50
/**
 * With a look before each wait and one after the last, that makes four looks over 85 seconds of
 * waiting.
 */
const RETRY_MS = [5_000, 20_000, 60_000]

/** Ends what an earlier process left running in the background. Until that is certain, nothing new goes there. */
export class Leftovers {
  readonly #brain: Brain
  #paused: CommandPause['paused'] = null
  #checking: Promise<void>

  constructor(brain: Brain) {
    this.#brain = brain
    const { backgroundCommands } = brain.store
    const running = backgroundCommands.running()
    const hasUnverified = backgroundCommands.hasUnverified()
    // Set directly and not through #setPaused, so nothing is emitted while the brain's services
    // are still being built.
    if (hasUnverified) this.#paused = 'retrying'
    this.#checking = running.length > 0 || hasUnverified ? this.#endAll(running).catch((error: unknown) => this.#failed(error)) : Promise.resolve()
    brain.onStop(() => this.#checking)
  }

  get pause(): CommandPause {
    return { paused: this.#paused, ...(this.#paused && { cleanupUnconfirmed: true }) }
  }

  async recheck(): Promise<CommandPause> {
    // The check from the start has to finish first, so that the two don't work on the same
    // leftovers at once.
    await this.#checking
    await this.#checkUnverified()
    return this.pause
  }

  async #endAll(leftovers: readonly Leftover[]): Promise<void> {
    const { store } = this.#brain
    const ended = await Promise.all(leftovers.map(async (leftover) => ({ leftover, isCertain: await endProcesses(leftover) })))
    // The ended commands and the messages about them are saved together or not at all. The killing
    // is done before, as it has to be awaited.
    store.database.transaction(() => {
      for (const { leftover: { id }, isCertain } of ended) {
        store.backgroundCommands.finish(id, { status: 'stopped', stopReason: isCertain ? 'restart' : 'restart_unverified', exitCode: null })
      }
      // Three leftovers of one topic, one of them not certain, make a single message with stopped
      // 3 and unverified 1.
      for (const [topicId, inTopic] of Map.groupBy(ended, ({ leftover }) => leftover.conversationId)) {
        if (topicId) this.#tellTopic(topicId, inTopic.length, inTopic.filter(({ isCertain }) => !isCertain).length)
      }
    })
    for (const waitMs of RETRY_MS) {
      if (await this.#checkUnverified() || this.#brain.stopping.aborted) return
      await sleep(waitMs, this.#brain.stopping).catch(() => {})
    }
    if (!(await this.#checkUnverified())) this.#setPaused('stuck')
  }

  /** Whether everything is certain now. */
  async #checkUnverified(): Promise<boolean> {
    const { backgroundCommands } = this.#brain.store
    for (const leftover of backgroundCommands.unverified()) {
      if (await endProcesses(leftover)) backgroundCommands.confirmStopped(leftover.id)
    }
    const isCertain = !backgroundCommands.hasUnverified()
    // A look that fails leaves "stuck" as it is, so a recheck by hand can lift the pause but
    // doesn't turn it back into "retrying".
    this.#setPaused(isCertain ? null : this.#paused ?? 'retrying')
    return isCertain
  }

  #setPaused(paused: CommandPause['paused']): void {
    if (paused === this.#paused) return
    this.#paused = paused
    this.#brain.emit('runtime.commands', this.pause)
  }

  #tellTopic(conversationId: string, stopped: number, unverified: number): void {
    const { store } = this.#brain
    if (!store.topics.get(conversationId)) return
    const usage: SystemEvent = { systemEvent: true, trigger: 'background_restart', stopped, unverified }
    store.messages.insert({ conversationId, role: 'user', status: 'done', content: words.restarted(stopped), usage })
  }

  #failed(error: unknown): void {
    logFault(this.#brain, { module: 'commands', event: 'leftovers_not_ended' }, error)
  }
}

/** Whether none of a command's processes runs any more. An id that somebody else has by now is left alone. */
async function endProcesses({ processes }: CommandProcesses): Promise<boolean> {
  // The start time is compared along with the id, because the system gives ids of ended processes
  // to new ones.
  const alive = await Promise.all(processes.map(async ({ pid, started }) => ((await recordedProcessAlive(pid, new Date(started))) ? [pid] : [])))
  for (const pid of alive.flat()) {
    try {
      process.kill(pid, 'SIGKILL')
    } catch {
      // It has ended meanwhile, or isn't ours to end, which the next look tells.
    }
  }
  // Looks every 50 ms for up to 3 seconds, since a killed process can take a moment to go. With
  // nothing alive the loop ends at once and the answer is true.
  for (const until = performance.now() + END_MS; alive.flat().some(processAlive); await sleep(LOOK_MS)) {
    if (performance.now() > until) return false
  }
  return true
}
