/*
 * Stores one current plan for each Bot and topic, and a separate list of plans that were put away.
 * Writers pass the version they saw; `set` and `clear` compare it with the stored one inside a
 * transaction and return undefined when it differs. `clear` can copy the plan to the archive and
 * then empties it by calling `set`, so the version keeps rising over the life of the row. Archived
 * plans are only listed, looked up or deleted here, not changed.
 */
import { randomUUID } from 'node:crypto'

import type { ExecutionScope } from '#contract/execution/limits.ts'
import { type ArchivedPlan, ArchivedPlanSchema } from '#contract/execution/collectionMethods.ts'
import type { Page } from '#contract/common/page.ts'
import { type TodoPlan, TodoPlanSchema, type TodoUpdate } from '#contract/execution/todo.ts'

import { readPage } from '../base/page.ts'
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
    // A missing row reads as an empty plan at version 0, which is the version that a first writer
    // has to expect.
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
      // What counts as a new plan is one whose current items are empty, whether it was never
      // written or was emptied. A plan with items keeps its source, even when this update removes
      // them all.
      const first = current.items.length > 0 ? current.source : source
      // The whole plan is validated before the write, and the stored columns are taken from the
      // parsed result.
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

  /** Puts the plan away, or deletes it. Nothing when it has changed since the version that the writer saw. */
  clear(scope: ExecutionScope, expectedVersion: number, { keep }: { keep: boolean }): TodoPlan | undefined {
    return this.#store.database.transaction(() => {
      const { botId, conversationId, ...plan } = this.get(scope)
      if (plan.version !== expectedVersion) return undefined
      // The copy and the emptying share this transaction, so a plan can't be archived and still
      // stay current.
      if (keep) {
        const { goal, items, source, version, updatedAt } = plan
        // The copy keeps the plan's own version and `updatedAt`; when it was put away is told by
        // `archivedAt`, which is also the time the list is paged by.
        const archived = { id: randomUUID(), conversationId, botId, goal, itemsJson: JSON.stringify(items), sourceJson: json(source), version, updatedAt, archivedAt: now() }
        insertRow(this.#store.database, 'archived_plans', archived)
      }
      // The row is emptied, not deleted. A plan cleared at version 4 becomes version 5, so a
      // writer that still holds 4 is refused; deleting the row would start again at 0. The old
      // source stays until the next write, which finds no items and replaces it.
      return this.set({ botId, conversationId }, { expectedVersion, goal: '', items: [] })
    })
  }

  /** Newest first. */
  archived({ botId, conversationId }: ExecutionScope, { before, limit = 50 }: Page = {}): ArchivedPlan[] {
    const filters = [['conversation_id', conversationId], ['bot_id', botId]] as const
    const query = { table: 'archived_plans', columns: archivedColumns, timeColumn: 'archived_at', page: { before, limit }, filters }
    return readPage<Row>(this.#store.database, query).map(parseArchived)
  }

  findArchived(id: string): ArchivedPlan | undefined {
    const row = this.#store.database.get<Row>(`SELECT ${archivedColumns} FROM archived_plans WHERE id = ?`, id)
    return row && parseArchived(row)
  }

  removeArchived(id: string): void {
    this.#store.database.run('DELETE FROM archived_plans WHERE id = ?', id)
  }
}

/**
 * Shared by the list and the lookup, so that both hand `parseArchived` the same fields.
 */
const archivedColumns = columns('id', 'botId', 'conversationId', 'goal', 'itemsJson', 'sourceJson', 'version', 'updatedAt', 'archivedAt')

const parseArchived = ({ itemsJson, sourceJson, ...plan }: Row): ArchivedPlan =>
  ArchivedPlanSchema.parse({ ...plan, items: parseJson(itemsJson), source: parseJson(sourceJson) ?? null })
