/*
 * Describes how runs that consolidate memories are stored and which operations a store of them
 * offers. `start` returns the string by which `checkpoint`, `usage`, `finish`, `resume` and
 * `markUndone` then address a run. Progress travels through `checkpoint` as counts, receipts and a
 * cursor, and `last` gives a run back with its cursor and receipts. Facts are a second strand:
 * they are recorded per extraction and read per owner.
 */
import type { MemoryDreamSummary, MemoryFailureReason, MemoryModelFallback } from '#contract/memory/maintenance.ts'
import type { MemoryOwner } from '#contract/memory/memory.ts'

import type { SavedBudgets } from './budgetsSaved.ts'

export interface DreamReceipt {
  botId: string
  proposalId: string
}
/**
 * The summary's `undoable` and `budgetUpdated` are left out here; `undone` and `budgetUpdate` hold
 * the stored state instead.
 */
export interface MemoryDreamRun extends Omit<MemoryDreamSummary, 'undoable' | 'budgetUpdated'> {
  day: string
  cursor: string | null
  undone: 0 | 1
  budgetUpdate: 'saved' | 'continue' | 'retry' | null
  receipts: DreamReceipt[]
}
export interface DreamProgress {
  merged: number
  retired: number
  proposed: number
  receipts: DreamReceipt[]
  fallback?: MemoryModelFallback
}

/** The runs that consolidate memories, and the fresh facts that they read. */
export interface MemoryDreamRepo {
  start(day: string, startedAt: string, cursor: string | null): string
  last(): MemoryDreamRun | undefined
  checkpoint(id: string, cursor: string | null, progress: DreamProgress, facts?: MemoryOwner & { through: number }): void
  usage(id: string, tokens: number, costUsd: number): void
  finish(id: string, status: MemoryDreamSummary['status'], finishedAt: string, failureReason?: MemoryFailureReason): void
  resume(id: string): void
  budgetsSaved(budgets: SavedBudgets): void
  markUndone(id: string): void
  recover(now: string): void
  prune(before: string): void
  recordFacts(extractionId: string, acceptedProposalIds: readonly string[]): void
  unreadFacts(owner: MemoryOwner, catalog: readonly string[], now: number): { seq: number; extractionId: string; memoryId: string }[]
  pruneFacts(now?: number): void
}
