/*
 * Stores one row of counters for each root run. A ledger passes through the same strict schema
 * when it is written and when it is read, so a malformed row makes the read throw. The column list
 * for reading comes from that schema too, which means that a key added there needs a column in the
 * table and a place in the conflict clause of the upsert.
 */
import * as z from 'zod'

import { countSchema, IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'

import { columns, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { continuationRoots } from './continuationRoots.ts'

export const ContinuationLedgerSchema = z.strictObject({
  rootRunId: IdSchema,
  /** How often the work went on by itself. */
  used: countSchema,
  /** How often in a row that brought nothing, for each kind of continuation. */
  idleTodo: countSchema,
  idleParent: countSchema,
  idleSummary: countSchema,
  updatedAt: datetime,
})
export type ContinuationLedger = z.infer<typeof ContinuationLedgerSchema>

/**
 * Taken from the schema's keys, so that a read fetches exactly what the strict parse accepts.
 */
const ledgerColumns = columns(...ContinuationLedgerSchema.keyof().options)

/** How often the work under a root run has gone on by itself. */
export class ContinuationLedgersRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(rootRunId: string): ContinuationLedger | undefined {
    const sql = `SELECT ${ledgerColumns} FROM continuation_ledgers WHERE root_run_id = ?`
    const row = this.#database.get<Row>(sql, IdSchema.parse(rootRunId))
    return row && ContinuationLedgerSchema.parse(row)
  }

  /** The roots that are alive. */
  count(): number {
    return this.#database.get<{ count: number }>('SELECT count(*) AS count FROM continuation_ledgers')?.count ?? 0
  }

  save(ledger: Omit<ContinuationLedger, 'updatedAt'>): ContinuationLedger {
    // The time is spread in last and wins over one that slipped in with the ledger. A negative
    // counter throws here, before anything is written.
    const saved = ContinuationLedgerSchema.parse({ ...ledger, updatedAt: now() })
    // The counters are replaced, not added up: saving `used` 1 and then 2 leaves 2, so the caller
    // has to pass the new totals.
    insertRow(
      this.#database,
      'continuation_ledgers',
      saved,
      `ON CONFLICT (root_run_id) DO UPDATE SET used = excluded.used, idle_todo = excluded.idle_todo,
        idle_parent = excluded.idle_parent, idle_summary = excluded.idle_summary, updated_at = excluded.updated_at`,
    )
    return saved
  }

  /**
   * Drops the ledger alone; intents of the same root stay in their own table. A root without a
   * ledger is no error.
   */
  release(rootRunId: string): void {
    this.#database.run('DELETE FROM continuation_ledgers WHERE root_run_id = ?', IdSchema.parse(rootRunId))
  }

  roots(after: string | null, limit: number): string[] {
    return continuationRoots(this.#database, 'continuation_ledgers', after, limit)
  }

  get #database() {
    return this.#store.database
  }
}
