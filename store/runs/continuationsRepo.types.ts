/*
 * Describes the records of continuations and the methods that work on them, without any code that
 * runs. A ledger counts what has already happened under a root run, while intents hold what is
 * still to come. The two are released separately, so clearing a root takes both calls.
 */
import type { Page } from '#contract/common/page.ts'

export interface ContinuationLedger {
  rootRunId: string
  used: number
  idleTodo: number
  idleParent: number
  idleSummary: number
  updatedAt: string
}

/** How often the work under a root run has gone on by itself. */
export interface ContinuationLedgersRepo {
  get(rootRunId: string): ContinuationLedger | undefined
  count(): number
  save(ledger: Omit<ContinuationLedger, 'updatedAt'>): ContinuationLedger
  release(rootRunId: string): void
  /**
   * `after` is excluded and null starts from the beginning, so a walk passes the last root of one
   * page to get the next.
   */
  roots(after: string | null, limit: number): string[]
}

export type ContinuationKind = 'parent' | 'summary' | 'worktree'
export type ContinuationPause = 'clear' | 'paused' | 'unknown'

export interface ContinuationIntent {
  id: string
  rootRunId: string
  kind: ContinuationKind
  subjectId: string
  botId: string
  conversationId: string
  runId: string | null
  authorityRef: string | null
  planVersion: number | null
  planFingerprint: string | null
  progress: number | null
  triggerId: string | null
  groupId: string | null
  taskId: string | null
  pauseState: ContinuationPause
  pauseReason: string | null
  taskVersion: number | null
  /**
   * Null while the intent waits; `undispatched` lists those.
   */
  dispatchedRunId: string | null
  createdAt: string
}
/**
 * The version is matched against the intent's `taskVersion`, so a batch drawn up for version 1
 * doesn't touch a result saved since as version 2.
 */
export type SummaryBatch = readonly { subjectId: string; version: number }[]

/** The continuations that are still to come. */
export interface ContinuationIntentsRepo {
  get(rootRunId: string, kind: ContinuationKind, subjectId?: string): ContinuationIntent | undefined
  pageRoot(rootRunId: string, page?: Page): ContinuationIntent[]
  page(topicId: string, page?: Page): ContinuationIntent[]
  save(intent: Omit<ContinuationIntent, 'id' | 'createdAt'> & Partial<Pick<ContinuationIntent, 'id' | 'createdAt'>>): ContinuationIntent
  /**
   * Changes only an intent that exists. A run or plan version left out of the context keeps its
   * stored value.
   */
  pause(rootRunId: string, state: ContinuationPause, reason: string | null, context?: { runId?: string; planVersion?: number }): void
  baseline(rootRunId: string, planFingerprint: string | null, progress: number | null): void
  /**
   * A null run puts the batch back among the waiting ones.
   */
  dispatched(rootRunId: string, batch: SummaryBatch, runId: string | null): void
  consume(rootRunId: string, batch: SummaryBatch): void
  undispatched(rootRunId: string, limit?: number): ContinuationIntent[]
  /**
   * True only if there was something to delete, so a repeated call gives false.
   */
  delete(rootRunId: string, kind: ContinuationKind, subjectId?: string): boolean
  deleteKind(rootRunId: string, kind: ContinuationKind): void
  release(rootRunId: string): void
  roots(after: string | null, limit: number): string[]
  has(rootRunId: string): boolean
}
