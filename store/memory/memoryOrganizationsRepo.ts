/*
 * Keeps one row for each time memories are put in order, with its tokens and cost. `start` opens
 * the row as running and returns the id that `spend` and `finish` need. `finish` writes the
 * closing figures with the outcome, and `prune` drops old rows.
 */
import { randomUUID } from 'node:crypto'

import type { MemoryOwner } from '#contract/memory/memory.ts'

import { insertRow, now, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

interface Spending {
  tokens: number
  costUsd: number
}

/** What it took to put memories in order, for the day's budget. */
export class MemoryOrganizationsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  start(owner: MemoryOwner): string {
    const id = randomUUID()
    insertRow(this.#store.database, 'memory_organizations', { ...owner, id, status: 'running', createdAt: now(), startedAt: now() })
    return id
  }

  /**
   * Takes totals, not increments: the figures replace those in the row, so 100 tokens followed by
   * 150 leaves 150.
   */
  spend(id: string, { tokens, costUsd }: Spending): void {
    updateRow(this.#store.database, 'memory_organizations', id, { tokens, costUsd })
  }

  finish(id: string, { status, reason, tokens, costUsd }: Spending & { status: string; reason?: string | undefined }): void {
    updateRow(this.#store.database, 'memory_organizations', id, { status, reason, tokens, costUsd, finishedAt: now() })
  }

  /**
   * Goes by the creation time alone, whatever the status of the row.
   */
  prune(before: string): void {
    this.#store.database.run('DELETE FROM memory_organizations WHERE created_at < ?', before)
  }
}
