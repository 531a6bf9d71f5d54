/*
 * Merges the sources of the inbox into one list with a single order and a cursor to page by. Each
 * source brings SQL that selects bare rows, SQL that counts, and a function that builds an item
 * from a row. Listing runs the joined selects, builds and checks the items, and reads further when
 * some of them fail. Counting runs the sources' own count statements and builds no items.
 */
import { inboxCursor, type InboxKind, splitInboxCursor } from '#contract/inbox/cursor.ts'
import { type InboxCounts, type InboxItem, InboxItemSchema, type InboxPage } from '#contract/inbox/item.ts'

import { defaultPageLimit } from '../base/page.ts'
import { connectorInboxSource } from '../connectors/connectorInboxSource.ts'
import { memoryInboxSource } from '../memory/memoryInboxSource.ts'
import { planActionInboxSource, planInboxSource } from '../plans/planInbox.ts'
import type { Store } from '../store.ts'
import { failureInboxSource } from '../failures/failureInboxSource.ts'
import { handoffInboxSource } from '../notices/handoffInboxSource.ts'
import { todoInboxSource } from '../todos/todoInboxSource.ts'
import { inboxOrigin } from './origin.ts'
import { approvalInboxSource, questionInboxSource } from './requestSources.ts'
import type { InboxRow, InboxSource } from './source.ts'

/**
 * A row is handed to the first source whose counts name its kind, so a source must count each kind
 * that it selects.
 */
const sources: readonly InboxSource[] = [
  approvalInboxSource, questionInboxSource, planInboxSource, planActionInboxSource, handoffInboxSource, todoInboxSource, failureInboxSource,
  memoryInboxSource, connectorInboxSource,
]
/**
 * UNION ALL matches columns by position; naming them here makes a source's own order irrelevant.
 */
const rows = sources.map(({ select }) => `SELECT kind, id, at, messageId FROM (${select})`).join(' UNION ALL ')

/** Everything that waits for the person, wherever it is stored. */
export class InboxRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Newest first. What can't be shown any more is passed over: it would hide all others. */
  list({ before, limit = defaultPageLimit, kind }: InboxPage = {}): InboxItem[] {
    const items: InboxItem[] = []
    let last = before
    while (items.length < limit) {
      const page = this.#rows(last, limit, kind)
      for (const row of page) {
        // Moves on before the item is built, so that a row that fails is not selected again.
        last = inboxCursor(row.at, row.kind, row.id)
        const item = this.#item(row, last)
        if (item && items.length < limit) items.push(item)
      }
      // A short page was the last. With limit 2, a full page with one damaged row gives one item
      // and leads to another query.
      if (page.length < limit) break
    }
    return items
  }

  counts(): InboxCounts {
    const counts: InboxCounts = { approval: 0, memory: 0, provider: 0 }
    for (const source of sources) {
      for (const [kind, sql] of Object.entries(source.counts)) {
        Object.assign(counts, { [kind]: this.#store.database.get<{ count: number }>(sql)?.count ?? 0 })
      }
    }
    return counts
  }

  #rows(before: string | undefined, limit: number, kind: InboxKind | undefined): (InboxRow & { kind: InboxKind })[] {
    const start = before === undefined ? undefined : splitInboxCursor(before)
    // Row values compare from left to right, as the order sorts: equal times fall to kind, then to
    // id.
    return this.#store.database.all(
      `SELECT * FROM (${rows}) WHERE (?1 IS NULL OR kind = ?1) AND (?2 IS NULL OR (at, kind, id) < (?2, ?3, ?4))
        ORDER BY at DESC, kind DESC, id DESC LIMIT ?5`,
      kind ?? null,
      start?.at ?? null,
      start?.kind ?? null,
      start?.key ?? null,
      limit,
    )
  }

  #item(row: InboxRow & { kind: InboxKind }, cursor: string): InboxItem | undefined {
    const source = sources.find(({ counts }) => row.kind in counts)
    try {
      // The source's fields are spread last, so an origin of its own replaces the one worked out
      // from the row.
      const item = InboxItemSchema.safeParse({ kind: row.kind, cursor, origin: inboxOrigin(this.#store, row), ...source?.item(this.#store, row) })
      if (item.success) return item.data
    } catch {
      // Removed since it was selected, or never whole.
    }
    this.#store.passedOver(`inbox.${row.kind}`)
    return undefined
  }
}
