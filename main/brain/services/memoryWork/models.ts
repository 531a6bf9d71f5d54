/*
 * Puts a question to the first model of a list and moves on to the next when that one fails,
 * keeping in `fallback` which model was replaced by which.
 */
import type { MemoryModelFallback } from '#contract/memory/maintenance.ts'

import type { Brain } from '../../brain.ts'
import type { ModelChoice } from '../../engine/runModel.ts'
import { askModel, type Question } from './askModel.ts'

/** Asks the preferred model, and after that whichever has answered last. */
export class WorkModels {
  readonly #brain: Brain
  readonly #models: ModelChoice[]
  fallback: MemoryModelFallback | undefined

  constructor(brain: Brain, models: readonly ModelChoice[]) {
    this.#brain = brain
    // `ask` shortens the list, so it works on a copy of the caller's.
    this.#models = [...models]
  }

  async ask<Answer>(question: Question<Answer>, signal: AbortSignal): Promise<Answer> {
    for (;;) {
      const [model, next] = this.#models
      if (!model) throw new Error('no_model')
      try {
        return await askModel(this.#brain, model, question, signal)
      } catch (error) {
        if (signal.aborted || !next) throw error
        // Dropped for later questions too, so a run doesn't try the failed model again with every
        // batch.
        this.#models.shift()
        // If A and then B fail, this says from A to C.
        this.fallback = { from: this.fallback?.from ?? nameOf(model), to: nameOf(next) }
      }
    }
  }
}

const nameOf = ({ provider, id }: ModelChoice): MemoryModelFallback['from'] => ({ provider, id })
