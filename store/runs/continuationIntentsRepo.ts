import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import { countSchema, IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import type { Page } from '#contract/common/page.ts'
import { datetime } from '#contract/common/time.ts'
import type { ContinuationPending } from '#contract/execution/continuation.ts'

import type { SqlValue } from '../base/database.ts'
import { readPage } from '../base/page.ts'
import { columns, defined, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { continuationRoots } from './continuationRoots.ts'

const subject = z.string().check(maxLength(200))

export const ContinuationPauseSchema = z.enum(['clear', 'paused', 'unknown'])
export type ContinuationPause = z.infer<typeof ContinuationPauseSchema>

/** Work that is to go on by itself: the parent's own plan, the summary of finished tasks, or a working copy. */
export const ContinuationIntentSchema = z.strictObject({
  id: IdSchema,
  rootRunId: IdSchema,
  kind: z.enum(['parent', 'summary', 'worktree']),
  /** The finished task that waits to be summed up; empty where there is only one of the kind. */
  subjectId: subject,
  botId: IdSchema,
  conversationId: IdSchema,
  runId: IdSchema.nullable(),
  authorityRef: IdSchema.nullable(),
  planVersion: countSchema.nullable(),
  planFingerprint: z.string().check(maxLength(20_000)).nullable(),
  progress: countSchema.nullable(),
  triggerId: z.string().check(maxLength(1024)).nullable(),
  groupId: IdSchema.nullable(),
  taskId: IdSchema.nullable(),
  pauseState: ContinuationPauseSchema,
  /** A code, never the words of the pause. */
  pauseReason: z.string().check(maxLength(100)).nullable(),
  taskVersion: countSchema.nullable(),
  /** The run that was queued to take the result in. */
  dispatchedRunId: IdSchema.nullable(),
  createdAt: datetime,
})
export type ContinuationIntent = z.infer<typeof ContinuationIntentSchema>
export type ContinuationKind = ContinuationIntent['kind']
export type NewContinuationIntent = Omit<ContinuationIntent, 'id' | 'createdAt'> & { id?: string; createdAt?: string }

const batchSchema = z.array(z.strictObject({ subjectId: subject, version: countSchema }))
/** Finished tasks, each as it was when a run took its result. One that has gone on since then is another. */
export type SummaryBatch = z.infer<typeof batchSchema>

const intentColumns = columns(...ContinuationIntentSchema.keyof().options)
const inBatch = `root_run_id = ? AND kind = 'summary'
  AND (subject_id, task_version) IN (SELECT value ->> '$.subjectId', value ->> '$.version' FROM json_each(?))`

/** The continuations that are still to come, kept over a restart so that the person can decide about them. */
export class ContinuationIntentsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(rootRunId: string, kind: ContinuationKind, subjectId = ''): ContinuationIntent | undefined {
    return this.#all('root_run_id = ? AND kind = ? AND subject_id = ?', IdSchema.parse(rootRunId), kind, subjectId)[0]
  }

  pageRoot(rootRunId: string, page: Page = {}): ContinuationIntent[] {
    return this.#page('root_run_id', rootRunId, page)
  }

  page(topicId: string, page: Page = {}): ContinuationIntent[] {
    return this.#page('conversation_id', topicId, page)
  }

  /** The topics in which work waits to go on, each with how many pieces of it, in the order of their ids. */
  topics(after = '', limit = 200): ContinuationPending[] {
    return this.#database.all<ContinuationPending>(
      `SELECT conversation_id AS conversationId, count(DISTINCT root_run_id) AS count FROM continuation_intents
      WHERE conversation_id > ? GROUP BY conversation_id ORDER BY conversation_id LIMIT ?`,
      after,
      countSchema.parse(limit),
    )
  }

  /** Takes the place of the root's intent of the same kind and subject, which keeps its id and time. */
  save(intent: NewContinuationIntent): ContinuationIntent {
    const values = ContinuationIntentSchema.parse({ id: randomUUID(), createdAt: now(), ...defined(intent) })
    insertRow(
      this.#database,
      'continuation_intents',
      values,
      `ON CONFLICT (root_run_id, kind, subject_id) DO UPDATE SET
        bot_id = excluded.bot_id, conversation_id = excluded.conversation_id, run_id = excluded.run_id,
        authority_ref = excluded.authority_ref, plan_version = excluded.plan_version,
        plan_fingerprint = excluded.plan_fingerprint, progress = excluded.progress, trigger_id = excluded.trigger_id,
        group_id = excluded.group_id, task_id = excluded.task_id, pause_state = excluded.pause_state,
        pause_reason = excluded.pause_reason, task_version = excluded.task_version, dispatched_run_id = excluded.dispatched_run_id`,
    )
    const saved = this.get(values.rootRunId, values.kind, values.subjectId)
    if (!saved) throw new Error('continuation_intent_missing')
    return saved
  }

  /** Only the parent's own plan pauses; without one nothing happens. */
  pause(
    rootRunId: string,
    state: ContinuationPause,
    reason: string | null,
    { runId, planVersion }: { runId?: string; planVersion?: number } = {},
  ): void {
    const { pauseState, pauseReason } = ContinuationIntentSchema.shape
    this.#updateParent(
      rootRunId,
      'pause_state = ?, pause_reason = ?, run_id = coalesce(?, run_id), plan_version = coalesce(?, plan_version)',
      pauseState.parse(state),
      pauseReason.parse(reason),
      IdSchema.optional().parse(runId) ?? null,
      countSchema.optional().parse(planVersion) ?? null,
    )
  }

  /** What the next continuation is compared with to see whether anything moved. */
  baseline(rootRunId: string, fingerprint: string | null, progress: number | null): void {
    const { planFingerprint, progress: count } = ContinuationIntentSchema.shape
    this.#updateParent(rootRunId, 'plan_fingerprint = ?, progress = ?', planFingerprint.parse(fingerprint), count.parse(progress))
  }

  /** The run that will sum these results up; null when it never took them. */
  dispatched(rootRunId: string, batch: SummaryBatch, runId: string | null): void {
    const sql = `UPDATE continuation_intents SET dispatched_run_id = ? WHERE ${inBatch}`
    this.#database.run(sql, IdSchema.nullable().parse(runId), IdSchema.parse(rootRunId), batchJson(batch))
  }

  /** A run has taken these results in. */
  consume(rootRunId: string, batch: SummaryBatch): void {
    this.#database.run(`DELETE FROM continuation_intents WHERE ${inBatch}`, IdSchema.parse(rootRunId), batchJson(batch))
  }

  /** Results that no run has been queued for. */
  undispatched(rootRunId: string, limit = 1): ContinuationIntent[] {
    const where = "root_run_id = ? AND kind = 'summary' AND dispatched_run_id IS NULL LIMIT ?"
    return this.#all(where, IdSchema.parse(rootRunId), countSchema.parse(limit))
  }

  delete(rootRunId: string, kind: ContinuationKind, subjectId = ''): boolean {
    return this.#delete('root_run_id = ? AND kind = ? AND subject_id = ?', rootRunId, kind, subjectId)
  }

  deleteKind(rootRunId: string, kind: ContinuationKind): void {
    this.#delete('root_run_id = ? AND kind = ?', rootRunId, kind)
  }

  release(rootRunId: string): void {
    this.#delete('root_run_id = ?', rootRunId)
  }

  roots(after: string | null, limit: number): string[] {
    return continuationRoots(this.#database, 'continuation_intents', after, limit)
  }

  has(rootRunId: string): boolean {
    const sql = 'SELECT 1 FROM continuation_intents WHERE root_run_id = ? LIMIT 1'
    return this.#database.get(sql, IdSchema.parse(rootRunId)) !== undefined
  }

  get #database() {
    return this.#store.database
  }

  #all(where: string, ...values: SqlValue[]): ContinuationIntent[] {
    const sql = `SELECT ${intentColumns} FROM continuation_intents WHERE ${where}`
    return this.#database.all<Row>(sql, ...values).map((row) => ContinuationIntentSchema.parse(row))
  }

  #page(column: string, id: string, page: Page): ContinuationIntent[] {
    const filters = [[column, IdSchema.parse(id)]] as const
    const query = { table: 'continuation_intents', columns: intentColumns, timeColumn: 'created_at', page, filters }
    return readPage<Row>(this.#database, query).map((row) => ContinuationIntentSchema.parse(row))
  }

  #updateParent(rootRunId: string, assignments: string, ...values: SqlValue[]): void {
    const sql = `UPDATE continuation_intents SET ${assignments} WHERE root_run_id = ? AND kind = 'parent'`
    this.#database.run(sql, ...values, IdSchema.parse(rootRunId))
  }

  #delete(where: string, rootRunId: string, ...values: string[]): boolean {
    return this.#database.run(`DELETE FROM continuation_intents WHERE ${where}`, IdSchema.parse(rootRunId), ...values) > 0
  }
}

const batchJson = (batch: SummaryBatch): string => JSON.stringify(batchSchema.parse(batch))
