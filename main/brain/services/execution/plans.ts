import type { ExecutionScope } from '#contract/execution/limits.ts'
import type { TodoPlan, TodoUpdate } from '#contract/execution/todo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { plan as words } from '../../words/plan.ts'
import { services as factsOf } from '../facts/index.ts'

export const scopeOf = ({ request: { bot, topicId } }: Pick<RunContext, 'request'>): ExecutionScope => ({ botId: bot.id, conversationId: topicId })

const keyOf = ({ botId, conversationId }: ExecutionScope): string => `${botId}:${conversationId}`

/** The steps that Bots set out to take, which the person sees and may tick, too. */
export class Plans {
  readonly #brain: Brain
  /** The version that each Bot knows of its plan in a topic. */
  readonly #known = new Map<string, number>()

  constructor(brain: Brain) {
    this.#brain = brain
    factsOf(brain).addState((run) => this.#news(scopeOf(run)))
  }

  /** For the Bot itself, which knows it from then on. */
  read(scope: ExecutionScope): TodoPlan {
    const plan = this.#brain.store.todos.get(scope)
    this.#known.set(keyOf(scope), plan.version)
    return plan
  }

  /** Nothing when the plan has changed since the version that the writer saw. */
  set(scope: ExecutionScope, update: TodoUpdate): TodoPlan | undefined {
    const plan = this.#brain.store.todos.set(scope, update)
    if (plan) this.#brain.emit('execution.todo.changed', plan)
    return plan
  }

  /** Ends the topic's plan; false when it has changed since the version that the writer saw. */
  clear(scope: ExecutionScope, expectedVersion: number, options: { readonly keep: boolean }): boolean {
    const plan = this.#brain.store.todos.clear(scope, expectedVersion, options)
    if (plan) this.#brain.emit('execution.todo.changed', plan)
    return plan !== undefined
  }

  /** The Bot's own change. */
  write(scope: ExecutionScope, update: TodoUpdate, source: TodoPlan['source']): TodoPlan | undefined {
    const plan = this.#brain.store.todos.set(scope, update, source)
    if (!plan) return undefined
    this.#known.set(keyOf(scope), plan.version)
    this.#brain.emit('execution.todo.changed', plan)
    return plan
  }

  /** What the Bot doesn't know yet: the person has changed the plan, or it is from before the last start. */
  #news(scope: ExecutionScope): string {
    const { store } = this.#brain
    const plan = store.todos.get(scope)
    const isKnown = plan.version === (this.#known.get(keyOf(scope)) ?? 0) || (plan.items.length === 0 && !plan.goal)
    const { mode, version } = store.executionSettings.forRuns(scope)
    // What was said of planning stands in the conversation until something else is said.
    const planning = mode === 'plan' ? words.mode : version > 0 && words.acting
    return [planning, !isKnown && words.changed(plan)].filter(Boolean).join('\n')
  }
}

export const isOpen = ({ status }: TodoPlan['items'][number]): boolean => status === 'pending' || status === 'in_progress'
