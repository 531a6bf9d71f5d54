/*
 * Asks a model which of the memories shared by all Bots concern a single one, and moves those to
 * it. `start` allows one run at a time and keeps it in `#run`, where `cancel` and the stop handler
 * find its promise to wait for. `#sort` goes through the memories in batches, writes what it spent
 * after each, and closes its record through `end` whether it is done, limited, cancelled or
 * failed.
 */
import * as z from 'zod'

import { memoryFailureReason } from '#contract/memory/failureReason.ts'
import type { MemorySortResult } from '#contract/memory/upkeepMethods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { memoryWork as words } from '../../words/memoryWork.ts'
import { services as memoriesOf } from '../memory/index.ts'
import { person } from '../memory/owners.ts'
import { workModels } from './askModel.ts'
import { isDaySpent } from './budget.ts'
import { reasonOf } from './extractions.ts'
import { WorkModels } from './models.ts'

const BATCH = 40
const MAX_BOTS = 50

const MovesSchema = z.object({ moves: z.array(z.object({ entry: z.int().positive(), assistant: z.int().positive() })).max(BATCH) })

/** Moves what all Bots are told to the only one that it concerns. */
export class Sorting {
  readonly #brain: Brain
  #run: { readonly id: string; readonly abort: AbortController; readonly result: Promise<MemorySortResult> } | undefined

  constructor(brain: Brain) {
    this.#brain = brain
    brain.onStop(async () => {
      await this.#run?.result
    })
  }

  start(id: string): Promise<MemorySortResult> {
    if (this.#run) throw new RpcError(RpcErrorCodes.busy, 'memory_sort_busy')
    const abort = new AbortController()
    const end = this.#brain.activity.begin()
    // A run ends early both when it is cancelled and when the brain stops.
    const result = this.#sort(AbortSignal.any([abort.signal, this.#brain.stopping])).finally(() => {
      this.#run = undefined
      end()
    })
    // `#sort` may finish without waiting for anything, but the `finally` callback still runs later
    // than this line, so it can't clear `#run` before it is set.
    this.#run = { id, abort, result }
    return result
  }

  /** Answers when nothing is done any longer. Another run goes on. */
  async cancel(id: string): Promise<void> {
    // An id of a finished or different run is ignored, so a late cancel can't stop a newer run.
    if (this.#run?.id !== id) return
    this.#run.abort.abort()
    await this.#run.result
  }

  async #sort(signal: AbortSignal): Promise<MemorySortResult> {
    const { store } = this.#brain
    const bots = store.bots.page({ limit: MAX_BOTS })
    const all = store.memories.list([person], { limit: 2000 })
    const progress = { moves: 0, processed: 0, total: all.length }
    const spent = { tokens: 0, costUsd: 0 }
    const record = store.memoryOrganizations.start(person)
    let models: WorkModels | undefined
    const end = (status: MemorySortResult['status'], failureReason?: MemorySortResult['failureReason']): MemorySortResult => {
      store.memoryOrganizations.finish(record, { status, reason: failureReason, ...spent })
      return { status, ...progress, ...(failureReason && { failureReason }), ...(models?.fallback && { fallback: models.fallback }) }
    }
    try {
      // With a single Bot there is nothing to tell apart. The record is closed all the same.
      if (bots.length < 2 || all.length === 0) return end('done')
      models = new WorkModels(this.#brain, await workModels(this.#brain))
      while (progress.processed < all.length) {
        // Checked before each batch, so the budget can run out within one but no further batch is
        // begun.
        if (isDaySpent(store)) return end('limited', 'budget_exhausted')
        // 100 memories make batches of 40, 40 and 20.
        const batch = all.slice(progress.processed, progress.processed + BATCH)
        const text = words.assistants(bots.map(({ name, description }) => [name, description].filter(Boolean).join(': ').slice(0, 500)), batch.map((memory) => memory.text.slice(0, 500)))
        const { moves } = await models.ask({ instructions: words.sort, text, schema: MovesSchema, spent }, signal)
        for (const { entry, assistant } of moves) {
          // Numbers count from 1 within this batch: entry 3 of the second batch is `all[42]`. A
          // number beyond either list gives undefined and is skipped.
          const [memory, bot] = [batch[entry - 1], bots[assistant - 1]]
          if (memory && bot && memoriesOf(this.#brain).move(memory, bot.id)) progress.moves++
        }
        progress.processed += batch.length
        // So that the day's budget counts what this run has taken so far.
        store.memoryOrganizations.spend(record, spent)
        this.#brain.emit('memory.sortProgress', progress)
      }
      return end('done')
    } catch (error) {
      // Moves made before the abort stay and are counted in the result.
      if (signal.aborted) return end('cancelled')
      return end('failed', memoryFailureReason(reasonOf(error)))
    }
  }
}
