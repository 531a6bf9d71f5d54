import type { ExecutionScope } from '#contract/execution/limits.ts'
import { type TodoPlan, TodoPlanSchema, type TodoUpdate } from '#contract/execution/todo.ts'

import { columns, insertRow, json, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** What each Bot has set out to do in a topic, as both the Bot and the person change it. */
export class TodosRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get({ botId, conversationId }: ExecutionScope): TodoPlan {
    const scope = { botId, conversationId }
    const row = this.#store.database.get<Row>(
      `SELECT ${columns('goal', 'itemsJson', 'sourceJson', 'version', 'updatedAt')} FROM execution_todo WHERE conversation_id = ? AND bot_id = ?`,
      conversationId,
      botId,
    )
    if (!row) return { ...scope, goal: '', items: [], source: null, version: 0, updatedAt: null }
    const { itemsJson, sourceJson, ...plan } = row
    return TodoPlanSchema.parse({ ...scope, ...plan, items: parseJson(itemsJson), source: parseJson(sourceJson) ?? null })
  }

  /**
   * Nothing when the plan has changed since the version that the writer saw. `source` is the tool call that writes it; it
   * counts for a new plan, and an existing one keeps the call that first set it.
   */
  set({ botId, conversationId }: ExecutionScope, update: TodoUpdate, source: TodoPlan['source'] = null): TodoPlan | undefined {
    return this.#store.database.transaction(() => {
      const current = this.get({ botId, conversationId })
      const { expectedVersion, goal, items } = update
      if (current.version !== expectedVersion) return undefined
      const first = current.items.length > 0 ? current.source : source
      const plan = TodoPlanSchema.parse({ ...current, goal, items, source: first, version: expectedVersion + 1, updatedAt: now() })
      insertRow(
        this.#store.database,
        'execution_todo',
        {
          conversationId,
          botId,
          goal: plan.goal,
          itemsJson: JSON.stringify(plan.items),
          sourceJson: json(plan.source),
          version: plan.version,
          updatedAt: plan.updatedAt,
        },
        `ON CONFLICT DO UPDATE SET goal = excluded.goal, items_json = excluded.items_json, source_json = excluded.source_json,
          version = excluded.version, updated_at = excluded.updated_at`,
      )
      return plan
    })
  }
}
