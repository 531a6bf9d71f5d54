/*
 * Archives, restores and deletes plans and child tasks, and lists archived plans. A change goes to
 * changePlan or changeTask by its kind; each compares the version and scope the caller saw with
 * what is stored and answers false if they differ. The shared handler turns false into an error
 * and sends the collection event only after success.
 */
import type { ExecutionScope } from '#contract/execution/limits.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as executionOf } from '../../services/execution/index.ts'
import { defineMethods } from '../handlers.ts'

const MAX_PAGE = 50

interface Change extends ExecutionScope {
  readonly action: 'archive' | 'restore' | 'delete'
  readonly id?: string | undefined
  readonly expectedVersion: number
}

export const methods = defineMethods((brain) => {
  const { store } = brain
  const { plans } = executionOf(brain)

  const changePlan = ({ action, id, expectedVersion, botId, conversationId }: Change): boolean => {
    const scope = { botId, conversationId }
    // Without an id the current plan is meant. Clearing it keeps a copy only for archive.
    if (id === undefined) return plans.clear(scope, expectedVersion, { keep: action === 'archive' })
    const archived = store.todos.findArchived(id)
    // A missing entry fails here too, as its version is undefined.
    if (archived?.version !== expectedVersion || archived.botId !== botId || archived.conversationId !== conversationId) return false
    // Setting the plan and removing its archived copy belong together, so that it does not end up
    // in both places.
    return store.database.transaction(() => {
      // The version for setting comes from the current plan, as expectedVersion belongs to the
      // archived one.
      const { goal, items, version } = store.todos.get(scope)
      // What is there now would be lost.
      if (action === 'restore' && (goal || items.length > 0 || !plans.set(scope, { expectedVersion: version, goal: archived.goal, items: archived.items }))) return false
      store.todos.removeArchived(id)
      return true
    })
  }
  const changeTask = ({ action, id = '', expectedVersion, botId, conversationId }: Change): boolean => {
    const task = store.childTasks.get(id)?.summary
    if (task?.version !== expectedVersion || task.botId !== botId || task.conversationId !== conversationId) return false
    // Names the store method for each action; delete is called remove there.
    const changes = { archive: 'archive', restore: 'restore', delete: 'remove' } as const
    const changed = store.childTasks[changes[action]](id)
    // The entry matched but the store did not change it, so this is told apart from a stale
    // version.
    if (!changed) throw new RpcError(RpcErrorCodes.busy, 'execution_collection_busy')
    brain.emit('execution.task.changed', changed)
    return true
  }
  return {
    'execution.collection.change': ({ kind, ...change }) => {
      const isChanged = kind === 'plan' ? changePlan(change) : changeTask(change)
      if (!isChanged) throw new RpcError(RpcErrorCodes.busy, 'execution_collection_changed')
      brain.emit('execution.collection.changed', { botId: change.botId, conversationId: change.conversationId })
      return { ok: true }
    },
    'execution.plans.archived': ({ before, limit = MAX_PAGE, ...scope }) => {
      const items = store.todos.archived(scope, { before, limit })
      // Only a full page gets a cursor, the id of its last plan.
      return { items, nextBefore: items.length === limit ? items.at(-1)?.id ?? null : null }
    },
  }
})
