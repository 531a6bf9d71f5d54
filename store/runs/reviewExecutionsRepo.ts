import { randomUUID } from 'node:crypto'

import { MAX_REVIEW_FINDINGS, type ReviewFinding, ReviewFindingSchema, type ReviewSummary, ReviewSummarySchema } from '#contract/changes/review.ts'
import { IdSchema } from '#contract/common/id.ts'
import type { Page } from '#contract/common/page.ts'

import type { SqlValue } from '../base/database.ts'
import { type Filter, readPage } from '../base/page.ts'
import { columns, insertRow, now, parseJson, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { type ReviewSource, ReviewSourceSchema } from './reviewSource.ts'
import { topicPage, type TopicScope } from './topicPage.ts'

export interface StoredReview {
  summary: ReviewSummary
  source: ReviewSource
  /** The reviewed folder. */
  root: string
  /** Of the snapshot that is kept for it. */
  bytes: number
}

const maxExpired = 100
const reviewColumns = columns('summaryJson', 'sourceJson', 'root', 'snapshotBytes')
const status = "summary_json ->> '$.status'"
const groupId = "source_json ->> '$.groupId'"

/** Reviews of folders by Bots, each with the snapshot that it looked at. */
export class ReviewExecutionsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): StoredReview | undefined {
    return this.#all('id = ?', id)[0]
  }

  /** The newest review that came to something. A group shares the reviews of all its members. */
  latestForFolder(scope: { botId: string; groupId?: string; root: string; conversationId?: string }): StoredReview | undefined {
    return this.#all(
      `root = ?1 AND (?2 IS NULL OR conversation_id = ?2)
        AND ${scope.groupId ? `${groupId} = ?3` : `${groupId} IS NULL AND bot_id = ?3`}
        AND (${status} = 'done' OR summary_json ->> '$.findingsCount' > 0)
      ORDER BY created_at DESC, id DESC LIMIT 1`,
      scope.root,
      scope.conversationId ?? null,
      scope.groupId ?? scope.botId,
    )[0]
  }

  /** The review that the run works on. */
  forRun(runId: string): StoredReview | undefined {
    return this.#all('task_id IN (SELECT task_id FROM task_attempts WHERE run_id = ?) LIMIT 1', IdSchema.parse(runId))[0]
  }

  forTask(taskId: string): StoredReview | undefined {
    return this.#all('task_id = ? LIMIT 1', taskId)[0]
  }

  /** What every attempt at the review found. */
  findings(id: string): { findings: ReviewFinding[]; truncated: boolean } {
    const review = this.get(id)
    if (!review?.summary.taskId) return { findings: [], truncated: false }
    const { botId, conversationId, taskId } = review.summary
    const rows = this.#database.all<Row>(
      `SELECT ${columns(...ReviewFindingSchema.keyof().options)} FROM review_findings
      WHERE run_id IN (SELECT run_id FROM task_attempts WHERE task_id = ?) AND bot_id = ? AND conversation_id = ? AND root = ?
      ORDER BY created_at, id LIMIT ${MAX_REVIEW_FINDINGS + 1}`,
      taskId,
      botId,
      conversationId,
      review.root,
    )
    const findings = rows.slice(0, MAX_REVIEW_FINDINGS).map((row) => ReviewFindingSchema.parse(row))
    return { findings, truncated: rows.length > MAX_REVIEW_FINDINGS }
  }

  /** Nothing for a run that works on no review. */
  addFinding({ runId, ...finding }: Omit<ReviewFinding, 'id' | 'state' | 'createdAt'>): StoredReview | undefined {
    return this.#database.transaction(() => {
      const review = this.forRun(runId)
      if (!review) return undefined
      const { botId, conversationId } = review.summary
      const added = ReviewFindingSchema.parse({ ...finding, runId, id: randomUUID(), state: 'open', createdAt: now() })
      insertRow(this.#database, 'review_findings', { ...added, botId, conversationId, root: review.root })
      this.save({ ...review.summary, findingsCount: review.summary.findingsCount + 1, updatedAt: now() })
      return this.get(review.summary.id)
    })
  }

  /** What the person did with findings of the review; the ids of others change nothing. */
  setFindings({ summary: { botId, conversationId, taskId }, root }: StoredReview, ids: readonly string[], state: ReviewFinding['state']): void {
    this.#database.run(
      `UPDATE review_findings SET state = ? WHERE id IN (SELECT value FROM json_each(?)) AND bot_id = ? AND conversation_id = ? AND root = ?
        AND run_id IN (SELECT run_id FROM task_attempts WHERE task_id = ?)`,
      state, JSON.stringify(ids), botId, conversationId, root, taskId,
    )
  }

  /** The review that the same tool call has started already. */
  duplicate(parentRunId: string, toolCallId: string): StoredReview | undefined {
    return this.#all('parent_run_id = ? AND tool_call_id = ? LIMIT 1', parentRunId, toolCallId)[0]
  }

  create({ summary, source, root, bytes }: StoredReview, toolCallId: string): void {
    const { id, botId, conversationId, parentRunId, taskId, createdAt } = ReviewSummarySchema.parse(summary)
    insertRow(this.#database, 'review_executions', {
      id,
      botId,
      conversationId,
      parentRunId,
      toolCallId,
      taskId,
      summaryJson: JSON.stringify(summary),
      sourceJson: JSON.stringify(ReviewSourceSchema.parse(source)),
      root,
      snapshotBytes: bytes,
      createdAt,
    })
  }

  save(summary: ReviewSummary): void {
    const { id, taskId } = ReviewSummarySchema.parse(summary)
    updateRow(this.#database, 'review_executions', id, { summaryJson: JSON.stringify(summary), taskId })
  }

  /** A topic's reviews, newest first. */
  list(scope: TopicScope, { rootId, ...page }: Page & { rootId?: string } = {}): StoredReview[] {
    const filters: Filter[] = rootId === undefined ? [] : [["summary_json ->> '$.rootId'", rootId]]
    return readPage<Row>(this.#database, topicPage('review_executions', reviewColumns, scope, page, filters)).map(parseReview)
  }

  /** The bytes of all snapshots that are kept. */
  usage(): number {
    const sql = 'SELECT coalesce(sum(snapshot_bytes), 0) AS bytes FROM review_executions WHERE snapshot_bytes > 0'
    return this.#database.get<{ bytes: number }>(sql)?.bytes ?? 0
  }

  /** The review's snapshot is gone. */
  expire(id: string): void {
    updateRow(this.#database, 'review_executions', id, { snapshotBytes: 0 })
  }

  /** Finished reviews of before this time whose snapshots are still kept, oldest first. */
  expired(before: string): StoredReview[] {
    return this.#all(
      `snapshot_bytes > 0 AND created_at < ? AND ${status} IN ('done', 'error', 'aborted', 'interrupted')
      ORDER BY created_at LIMIT ${maxExpired}`,
      before,
    )
  }

  /** At start-up: marks the reviews that were cut off. */
  recover(): void {
    this.#database.transaction(() => {
      // Written as in the index of the reviews under way.
      const open = this.#all(`${status} IN ('capturing', 'queued', 'running')`)
      for (const { summary } of open) this.save({ ...summary, status: 'interrupted', freshness: 'checking', updatedAt: now() })
    })
  }

  get #database() {
    return this.#store.database
  }

  #all(where: string, ...values: SqlValue[]): StoredReview[] {
    return this.#database.all<Row>(`SELECT ${reviewColumns} FROM review_executions WHERE ${where}`, ...values).map(parseReview)
  }
}

const parseReview = ({ summaryJson, sourceJson, root, snapshotBytes }: Row): StoredReview => ({
  summary: ReviewSummarySchema.parse(parseJson(summaryJson)),
  source: ReviewSourceSchema.parse(parseJson(sourceJson)),
  root: String(root),
  bytes: Number(snapshotBytes),
})
