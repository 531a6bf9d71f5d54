import type { ReviewFinding, ReviewSummary } from '#contract/changes/review.ts'
import type { Page } from '#contract/common/page.ts'
import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'

/** Where a review was asked from; its schema belongs beside the repository. */
export interface ReviewSource {
  botId: string
  conversationId: string
  runId: string
  messageId: string
  groupId?: string
  threadId?: string
  taskId?: string
  cycleId?: string
  groupAuthorization?: string
  worktreeReview?: unknown
}
export interface StoredReview {
  summary: ReviewSummary
  source: ReviewSource
  root: string
  /** Of the snapshot that is kept for it. */
  bytes: number
}
export interface TopicScope {
  botId: string
  conversationId: string
}

/** Reviews of folders by Bots. */
export interface ReviewExecutionsRepo {
  get(id: string): StoredReview | undefined
  latestForFolder(scope: { botId: string; groupId?: string; root: string; conversationId?: string }): StoredReview | undefined
  forRun(runId: string): StoredReview | undefined
  forTask(taskId: string): StoredReview | undefined
  findings(id: string): { findings: ReviewFinding[]; truncated: boolean }
  duplicate(parentRunId: string, toolCallId: string): StoredReview | undefined
  create(review: StoredReview, toolCallId: string): void
  save(summary: ReviewSummary): void
  list(scope: TopicScope, page?: Page & { rootId?: string }): StoredReview[]
  usage(): number
  expire(id: string): void
  expired(before: string): StoredReview[]
  recover(): void
}

/** What Bots offer as proof of their work, once for each source. */
export interface DeliveryEvidenceRepo {
  toolRun(toolCallRecordId: string): { runId: string; botId: string; conversationId: string | null } | undefined
  get(id: string): DeliveryEvidence | undefined
  create(evidence: DeliveryEvidence, sourceId: string): DeliveryEvidence
  list(scope: TopicScope, page?: Page): DeliveryEvidence[]
}
