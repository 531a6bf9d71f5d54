import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import {
  MemoryDreamSummarySchema,
  type MemoryFailureReason,
  type MemoryModelFallback,
} from '#contract/memory/maintenance.ts'
import type { MemoryOwner } from '#contract/memory/memory.ts'

import { columns, defined, insertRow, json, now, parseJson, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { nonNegativeCost } from './nonNegativeCost.ts'
import { pruneFacts, recordFacts, type SourceFact, unreadFacts } from './sourceFacts.ts'

/** The proposals that a run made, by which the person can undo it. */
const receiptsSchema = z.array(z.strictObject({ botId: IdSchema, proposalId: IdSchema })).max(100)
export type DreamReceipt = z.infer<typeof receiptsSchema>[number]

const runSchema = MemoryDreamSummarySchema.omit({ undoable: true, budgetUpdated: true }).extend({
  /** Days sort as text; there is one run a day. */
  day: z.string(),
  /** Where the run goes on, in the caller's own form. */
  cursor: z.string().nullable(),
  undone: z.literal([0, 1]),
  /** What budgets saved since allow a run that had reached one. */
  budgetUpdate: z.enum(['saved', 'continue', 'retry']).nullable(),
  receipts: receiptsSchema,
})
export type MemoryDreamRun = z.infer<typeof runSchema>

export interface DreamProgress extends Pick<MemoryDreamRun, 'merged' | 'retired' | 'proposed' | 'receipts'> {
  fallback?: MemoryModelFallback
}

export interface SavedBudgets {
  dailyRaised: boolean
  runRaised: boolean
  /** The daily budget had already been spent when it was raised. */
  dailyWasExhausted: boolean
}

const runColumns = `${columns(
  'id',
  'day',
  'startedAt',
  'finishedAt',
  'status',
  'cursor',
  'merged',
  'retired',
  'proposed',
  'tokens',
  'costUsd',
  'undone',
  'failureReason',
  'budgetUpdate',
)}, undo_json AS receipts, model_fallback AS fallback`

/** The runs that tidy up the memories, and the fresh facts that they read. */
export class MemoryDreamRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  start(day: string, startedAt: string, cursor: string | null): string {
    const id = randomUUID()
    insertRow(this.#database, 'memory_dream_runs', { id, day, startedAt, status: 'running', cursor })
    return id
  }

  /** The run of the latest day. */
  last(): MemoryDreamRun | undefined {
    const row = this.#database.get<Row>(`SELECT ${runColumns} FROM memory_dream_runs ORDER BY day DESC LIMIT 1`)
    return row && parseRun(row)
  }

  /** What the run has done since the last time, and up to which fact of an owner it has read. */
  checkpoint(
    id: string,
    cursor: string | null,
    progress: DreamProgress,
    facts?: MemoryOwner & { through: number },
  ): void {
    const { merged, retired, proposed, receipts, fallback } = progress
    this.#database.transaction(() => {
      const run = this.last()
      if (run?.id !== id || run.status !== 'running') throw new Error('dream_checkpoint_unowned')
      this.#database.run(
        `UPDATE memory_dream_runs SET cursor = ?, merged = merged + ?, retired = retired + ?, proposed = proposed + ?,
          undo_json = ?, model_fallback = coalesce(?, model_fallback) WHERE id = ?`,
        cursor,
        merged,
        retired,
        proposed,
        JSON.stringify(receiptsSchema.parse([...run.receipts, ...receipts])),
        json(fallback),
        id,
      )
      if (!facts) return
      insertRow(
        this.#database,
        'memory_dream_source_watermarks',
        { scope: facts.scope, ownerId: facts.ownerId, throughSeq: facts.through, updatedAt: now() },
        `ON CONFLICT (scope, owner_id) DO UPDATE SET through_seq = excluded.through_seq, updated_at = excluded.updated_at
        WHERE excluded.through_seq > through_seq`,
      )
    })
  }

  /** The run's totals so far. */
  usage(id: string, tokens: number, costUsd: number): void {
    const sql = "UPDATE memory_dream_runs SET tokens = ?, cost_usd = ? WHERE id = ? AND status = 'running'"
    this.#database.run(sql, tokens, nonNegativeCost(costUsd), id)
  }

  finish(
    id: string,
    status: Exclude<MemoryDreamRun['status'], 'running'>,
    finishedAt: string,
    failureReason?: MemoryFailureReason,
  ): void {
    this.#database.run(
      `UPDATE memory_dream_runs SET status = ?, finished_at = ?, failure_reason = ?, budget_update = NULL
      WHERE id = ? AND status = 'running'`,
      status,
      finishedAt,
      failureReason ?? null,
      id,
    )
  }

  /** Lets a run go on that failed or was cut off, or one whose budget has been raised since. */
  resume(id: string): void {
    const resumed = this.#database.run(
      `UPDATE memory_dream_runs SET status = 'running', finished_at = NULL, failure_reason = NULL
      WHERE id = ? AND undone = 0
        AND (status IN ('failed', 'interrupted') OR status = 'limited' AND budget_update IN ('continue', 'retry'))`,
      id,
    )
    if (resumed === 0) throw new Error('dream_resume_unowned')
  }

  /** Marks what saved budgets allow the latest day's runs that a limit had stopped; no mark is ever lowered. */
  budgetsSaved({ dailyRaised, runRaised, dailyWasExhausted }: SavedBudgets): void {
    this.#database.run(
      `UPDATE memory_dream_runs SET budget_update = CASE
        WHEN budget_update = 'retry'
          OR (?1 AND failure_reason = 'budget_exhausted')
          OR (?1 AND ?2 AND failure_reason IS NULL) THEN 'retry'
        WHEN budget_update = 'continue' OR ?3 OR (?1 AND failure_reason IS NULL) THEN 'continue'
        ELSE 'saved' END
      WHERE day = (SELECT max(day) FROM memory_dream_runs) AND status = 'limited'`,
      Number(dailyRaised),
      Number(dailyWasExhausted),
      Number(runRaised),
    )
  }

  markUndone(id: string): void {
    this.#database.run('UPDATE memory_dream_runs SET undone = 1 WHERE id = ?', id)
  }

  /** At start-up: the run that an earlier process left unfinished may be resumed. */
  recover(at: string): void {
    const sql =
      "UPDATE memory_dream_runs SET status = 'interrupted', finished_at = ?, budget_update = NULL WHERE status = 'running'"
    this.#database.run(sql, at)
  }

  prune(before: string): void {
    this.#database.run("DELETE FROM memory_dream_runs WHERE started_at < ? AND status <> 'running'", before)
  }

  /** Called in the transaction that settles the extraction. */
  recordFacts(extractionId: string, acceptedProposalIds: readonly string[]): void {
    recordFacts(this.#database, extractionId, acceptedProposalIds)
  }

  unreadFacts(owner: MemoryOwner, catalog: readonly string[], at: number): SourceFact[] {
    return unreadFacts(this.#database, owner, catalog, at)
  }

  pruneFacts(at?: number): void {
    pruneFacts(this.#database, at)
  }

  get #database() {
    return this.#store.database
  }
}

function parseRun({ costUsd, receipts, fallback, failureReason, ...row }: Row): MemoryDreamRun {
  return runSchema.parse(
    defined({
      ...row,
      costUsd: nonNegativeCost(Number(costUsd)),
      receipts: parseJson(receipts),
      fallback: parseJson(fallback),
      failureReason: failureReason ?? undefined,
    }),
  )
}
