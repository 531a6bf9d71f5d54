import type { BudgetSnapshot, ExecutionLimits } from '#contract/execution/limits.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { budgetRootOf } from './budgetRoot.ts'

/** What was used up, in the order in which it is told. */
const LIMITS = {
  model_requests: ({ requests, limits }) => requests >= limits.modelRequests,
  active_time: ({ activeMillis, limits }) => activeMillis >= limits.activeSeconds * 1000,
  tokens: ({ observedTokens, limits }) => observedTokens >= limits.tokens,
  cost: ({ knownCostUsd, limits }) => limits.costUsd !== null && knownCostUsd >= limits.costUsd,
} as const satisfies Record<string, (used: BudgetSnapshot) => boolean>

/** Why a run was ended: by one of its limits, or since it went round in circles. */
export type ExhaustedReason = keyof typeof LIMITS | 'tool_calls' | 'repeated_operation'

/** What each root run has used, together with all that it started and all that went on with it. */
export class Budgets {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** The root run whose budget a run spends, open from now on. */
  open({ id, request: { bot, topicId, limits } }: Pick<RunContext, 'id' | 'request'>): string {
    const { store } = this.#brain
    const record = store.runs.get(id)
    const rootRunId = record ? budgetRootOf(store, record) : id
    store.budgets.open(rootRunId, { ...this.limitsFor(bot.id, topicId), ...limits })
    return rootRunId
  }

  limitsFor(botId: string, conversationId: string): ExecutionLimits {
    return this.#brain.store.executionSettings.forRuns({ botId, conversationId }).limits
  }

  change(rootRunId: string, changeOf: Parameters<Brain['store']['budgets']['change']>[1]): BudgetSnapshot | undefined {
    const { store } = this.#brain
    const snapshot = store.budgets.change(rootRunId, changeOf)
    if (snapshot) store.database.afterCommit(() => this.#brain.emit('execution.budget.changed', snapshot))
    return snapshot
  }

  /** Counts a request of a model, unless nothing is left for one. */
  takeRequest(rootRunId: string): ExhaustedReason | undefined {
    let exhausted: ExhaustedReason | undefined
    this.change(rootRunId, (used) => {
      exhausted = reasons.find((reason) => LIMITS[reason](used))
      return exhausted ? { exhaustedReason: exhausted } : { requests: used.requests + 1, exhaustedReason: null }
    })
    return exhausted
  }

  /** Counts a tool's call, unless none is left. */
  takeCall(rootRunId: string): ExhaustedReason | undefined {
    let exhausted: ExhaustedReason | undefined
    this.change(rootRunId, ({ tools, limits }) => {
      exhausted = tools >= limits.toolCalls ? 'tool_calls' : undefined
      return exhausted ? { exhaustedReason: exhausted } : { tools: tools + 1 }
    })
    return exhausted
  }
}

const reasons = Object.keys(LIMITS) as (keyof typeof LIMITS)[]
