/*
 * Goes through the owners of memories one by one, has a model tidy what each has, and stores
 * progress and spending after each, so that a run that ended early can go on from there. A run
 * begins on request or from a timer that finds the computer idle, and `#running` lets only one go
 * on at a time. Its receipts are what listing and undoing work from, and both accept only the
 * latest run.
 */
import { memoryFailureReason } from '#contract/memory/failureReason.ts'
import type { MemoryDreamSummary } from '#contract/memory/maintenance.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { MemoryDreamRun } from '#store/memory/memoryDreamRepo.ts'

import type { Brain } from '../../brain.ts'
import { services as memoriesOf } from '../memory/index.ts'
import { workModels } from './askModel.ts'
import { isDaySpent } from './budget.ts'
import { reasonOf } from './extractions.ts'
import { WorkModels } from './models.ts'
import { tidy } from './tidy.ts'

/** As many changes as can be taken back together. */
const MAX_CHANGES = 100
const UNDO_MS = 7 * 86_400_000
const IDLE_S = 600
const LOOK_MS = 15 * 60_000
/**
 * Twenty hours from start to start: after a dream begun at 22:00, the next can begin by itself
 * from 18:00 the day after. A run older than this isn't resumed either.
 */
const DAY_MS = 20 * 3_600_000

/** Tidies up what is remembered, at the person's wish or, if they like, while nobody uses the computer. */
export class Dreams {
  readonly #brain: Brain
  #running: Promise<MemoryDreamSummary> | undefined

  constructor(brain: Brain) {
    this.#brain = brain
    // A failed look is dropped, and the next one comes with the timer.
    const timer = setInterval(() => void this.#dreamAlone().catch(() => {}), LOOK_MS)
    // The timer goes first so that no new dream begins, then the one under way gets time to store
    // how it ended.
    brain.onStop(async () => {
      clearInterval(timer)
      await this.#running?.catch(() => {})
    })
  }

  last(): MemoryDreamSummary | null {
    const run = this.#repo.last()
    return run ? summaryOf(run) : null
  }

  /**
   * Throws at once when busy instead of returning a rejected promise. The activity ends and
   * `#running` is cleared whether the run succeeds or fails.
   */
  run(): Promise<MemoryDreamSummary> {
    if (this.#running) throw new RpcError(RpcErrorCodes.busy, 'memory_dream_busy')
    const end = this.#brain.activity.begin()
    this.#running = this.#run().finally(() => {
      this.#running = undefined
      end()
    })
    return this.#running
  }

  /**
   * Leaves out receipts whose proposal is no longer found.
   */
  changes(id: string): { proposalId: string; botName: string; text: string }[] {
    const { memoryProposals, bots } = this.#brain.store
    return this.#known(id).receipts.flatMap(({ proposalId }) => {
      const proposal = memoryProposals.get(proposalId)
      return proposal ? { proposalId, botName: bots.get(proposal.botId)?.name ?? 'Bot', text: proposal.text.slice(0, 8000) } : []
    })
  }

  /** What has changed again since stays as it is. */
  undo(id: string): void {
    const run = this.#known(id)
    if (!summaryOf(run).undoable) throw new RpcError(RpcErrorCodes.busy, 'memory_conflict')
    // Newest first, because a later change may build on an earlier one to the same memory.
    for (const { proposalId } of run.receipts.toReversed()) {
      try {
        memoriesOf(this.#brain).resolve(proposalId, false)
      } catch (error) {
        // A change that can't be taken back is passed over and the others still are; any other
        // error ends the undoing.
        if (!(error instanceof RpcError)) throw error
      }
    }
    // Set even if some were passed over, so a second undo is refused.
    this.#repo.markUndone(id)
    this.#brain.emit('memory.dream.finished', { id })
  }

  async #run(): Promise<MemoryDreamSummary> {
    const { store, stopping } = this.#brain
    const { memoryDreamLocalOnly: localOnly = false, memoryDreamCostUsd: budget = 0.05 } = store.settings.get()
    const last = this.#repo.last()
    const resumed = last && mayResume(last) ? last : undefined
    const startedAt = new Date().toISOString()
    // By the moment and not the day, so that the person can have several a day and the latest is still the last.
    const id = resumed?.id ?? this.#repo.start(startedAt, startedAt, null)
    if (resumed) this.#repo.resume(id)
    // A resumed run keeps its bill: with 0.03 of 0.05 spent, 0.02 is left.
    const spent = { tokens: resumed?.tokens ?? 0, costUsd: resumed?.costUsd ?? 0 }
    const finish = (...end: [status: Exclude<MemoryDreamRun['status'], 'running'>, reason?: ReturnType<typeof memoryFailureReason>]): void => {
      const [status, reason] = end
      // Stored here as well, since work that failed has spent something after the last checkpoint.
      this.#repo.usage(id, spent.tokens, spent.costUsd)
      this.#repo.finish(id, status, new Date().toISOString(), reason)
    }
    try {
      const models = new WorkModels(this.#brain, await workModels(this.#brain, { localOnly }))
      // Earlier receipts count too: a run resumed with 40 has room for 60 more.
      let changes = resumed?.receipts.length ?? 0
      let cursor = resumed?.cursor ?? undefined
      let limit: 'run' | 'day' | undefined
      for (let owners = store.memories.owners(cursor); owners.length > 0 && !limit && changes < MAX_CHANGES; owners = store.memories.owners(cursor)) {
        for (const { key, ...owner } of owners) {
          // The run's own budget counts only once tokens were used, so even a budget of 0 lets the
          // first owner be tidied. Both limits are looked at between owners, so the work for one
          // can go past them.
          if (isDaySpent(store)) limit = 'day'
          else if (spent.costUsd >= budget && spent.tokens > 0) limit = 'run'
          if (limit || changes >= MAX_CHANGES) break
          const { facts, ...progress } = await tidy(this.#brain, owner, models, { spent, room: MAX_CHANGES - changes }, stopping)
          this.#repo.usage(id, spent.tokens, spent.costUsd)
          // The key is stored only after `tidy` has returned, so an owner whose work failed is
          // taken up again on resuming.
          this.#repo.checkpoint(id, key, { ...progress, ...(models.fallback && { fallback: models.fallback }) }, facts)
          changes += progress.receipts.length
          cursor = key
        }
      }
      // Reaching `MAX_CHANGES` isn't a limit in this sense and ends as done.
      if (limit) finish('limited', limit === 'day' ? 'budget_exhausted' : undefined)
      else finish('done')
    } catch (error) {
      // Stopping makes the work fail too, but such a run is kept apart as interrupted and can be
      // resumed.
      if (stopping.aborted) finish('interrupted')
      else {
        const code = reasonOf(error)
        this.#brain.logger.warn({ module: 'memory', event: 'dream_failed', code })
        finish('failed', memoryFailureReason(code, localOnly))
      }
    }
    this.#brain.emit('memory.dream.finished', { id })
    return summaryOf(this.#known(id))
  }

  /** Once a day, when the person is away and the battery isn't needed. */
  async #dreamAlone(): Promise<void> {
    const { store, host, stopping } = this.#brain
    const last = this.#repo.last()
    if (!store.settings.get().memoryDreamEnabled || this.#running || (last && Date.now() - Date.parse(last.startedAt) < DAY_MS)) return
    const activity = await host.memoryDreamActivity(stopping)
    // Asked again because a run may have begun while the host was answering. Without an answer
    // nothing begins.
    if (activity && activity.idleSeconds >= IDLE_S && activity.supply !== 'battery' && !this.#running) await this.run()
  }

  #known(id: string): MemoryDreamRun {
    const run = this.#repo.last()
    if (run?.id !== id) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_memory_dream')
    return run
  }

  get #repo() {
    return this.#brain.store.memoryDreams
  }
}

function mayResume({ status, undone, budgetUpdate, startedAt }: MemoryDreamRun): boolean {
  if (undone || Date.now() - Date.parse(startedAt) > DAY_MS) return false
  // A limited run goes on only after its budget was updated in one of these two ways; otherwise a
  // new one starts.
  return status === 'failed' || status === 'interrupted' || (status === 'limited' && (budgetUpdate === 'continue' || budgetUpdate === 'retry'))
}

function summaryOf({ day: _day, cursor: _cursor, undone, budgetUpdate, receipts, ...run }: MemoryDreamRun): MemoryDreamSummary {
  // Depends on the clock, so it is worked out for each summary and not stored.
  const undoable = !undone && run.finishedAt !== null && receipts.length > 0 && Date.now() - Date.parse(run.finishedAt) < UNDO_MS
  return { ...run, undoable, ...(budgetUpdate && { budgetUpdated: true }) }
}
