/*
 * Describes what the store can tell about a run for its receipt, as plain types with no code that
 * runs. The fingerprint tells a caller whether a kept receipt still holds, and the other methods
 * supply the facts for a new one. Facts about a run go by `runId`, those about its reply by
 * `messageId`, and those that reach beyond one run also take `rootRunId`.
 */
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { ExecutionStall } from '#contract/execution/todo.ts'
import type { MemoryScope } from '#contract/memory/memory.ts'
import type { ReceiptDelivery } from '#contract/receipts/delivery.ts'
import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'
import type { GroupExecutionReceipt } from '#contract/receipts/receipt.ts'
import type { CodeAnalysis } from '#contract/tools/toolCall.ts'

export interface ModelName {
  provider: string
  id: string
}
export interface ReplyFacts {
  model: ModelName | null
  planAtEnd: { open: number; total: number } | null
  delivery: ReceiptDelivery | null
  groupExecution: GroupExecutionReceipt | null
  executionStall: ExecutionStall | null
  outputContinuations: number | null
}

/**
 * The facts that a run's receipt is made of. The fingerprint covers neither the texts of memories nor connectors' names
 * nor whether a screenshot can still be shown: those are read anew for each request.
 */
export interface RunReceiptRepo {
  fingerprint(runId: string, rootRunId: string): string | undefined
  /**
   * `truncated` tells of more than 5000 stored entries; unreadable ones are dropped from `rows`
   * without setting it.
   */
  audit(runId: string): { rows: { kind: AuditKind; detail: AuditDetail }[]; truncated: boolean }
  approvals(runId: string): { status: string; count: number }[]
  tools(runId: string): { tool: string; codeAnalysis?: CodeAnalysis; status: string; yolo: number; count: number }[]
  /**
   * With both ids equal this covers every run under that root, otherwise just the rows of `runId`
   * itself.
   */
  evidence(rootRunId: string, runId: string): DeliveryEvidence[]
  childTasks(rootRunId: string, runId: string): { status: string; count: number }[]
  childModels(rootRunId: string, runId: string, limit: number): ModelName[]
  sharesBudget(rootRunId: string, runId: string, continuationPrefix: string): boolean
  connectorNames(ids: readonly string[]): Map<string, string>
  /**
   * `total` counts the memories before `limit` cuts the list.
   */
  usedMemories(messageId: string, limit: number): { total: number; items: { id: string; scope: MemoryScope | null; text: string | null }[] }
  replyFacts(messageId: string): ReplyFacts
  updatedPlan(runId: string): boolean
  isSubtask(runId: string): boolean
}
