/*
 * Describes the audit log as types: entries are appended, listed by filters, counted in buckets
 * and pruned by age.
 */
import type { AuditEntry } from '#contract/audit/entry.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { BotPage } from '#contract/common/page.ts'

export interface AuditCount {
  source: 'audit' | 'computer' | 'background'
  /**
   * Null for background commands, which are counted without a kind.
   */
  kind: AuditKind | null
  category: string | null
  internal: boolean
  count: number
}

/** What Bots did and what was decided about them, for 90 days. */
export interface AuditRepo {
  /**
   * The caller may set the time, but not the id.
   */
  append(entry: Omit<AuditEntry, 'id' | 'at'> & { groupId?: string; at?: string }): AuditEntry
  list(query: BotPage & { kind?: AuditKind; groupId?: string }): AuditEntry[]
  counts(query: { botId?: string; groupId?: string; from?: string }): AuditCount[]
  prune(now?: Date): void
}
