/*
 * Keeps a numbered list of memories that extractions drew from the person's words, so that each
 * run can go on where the last one stopped. `recordFacts` adds rows for accepted proposals, and
 * `unreadFacts` returns those above the owner's watermark. Both build on the same joined
 * conditions, so a fact that met them when it was recorded must meet them again when it is read.
 * Rows and watermarks older than seven days are pruned on each recording that has proposals.
 */
import type { MemoryOwner } from '#contract/memory/memory.ts'

import type { Database } from '../base/database.ts'
import { visibleImportedRows } from '../base/importVisibility.ts'

/** A memory that came fresh from what the person said, by its number in the order of all such. */
export interface SourceFact {
  seq: number
  extractionId: string
  memoryId: string
}

/**
 * Facts beyond this number stay above the watermark and wait for a later read.
 */
const factLimit = 24
const factAgeMs = 7 * 86_400_000

/**
 * The memories that extractions made of the person's own words in a Bot's own topics: not of groups, of imported or
 * internal topics, or of a correction.
 */
const freshMemories = `memory_extractions AS extraction
  JOIN scoped_memory_proposals AS proposal ON proposal.bot_id = extraction.bot_id
    AND proposal.status = 'accepted' AND proposal.action IN ('add', 'update')
    AND proposal.owner_id = CASE proposal.scope WHEN 'bot' THEN proposal.bot_id WHEN 'user' THEN 'user' END
  JOIN scoped_memories AS memory ON memory.id = proposal.resolved_memory_id
    AND memory.scope = proposal.scope AND memory.owner_id = proposal.owner_id
  JOIN bots ON bots.id = extraction.bot_id AND bots.kind IS NULL AND bots.archived_at IS NULL AND bots.memory_extraction = 1
  JOIN conversations AS topic ON topic.id = extraction.conversation_id AND topic.bot_id = bots.id AND topic.kind = 'dm'
    AND topic.internal_task_id IS NULL AND ${visibleImportedRows('topic.import_id')}
  JOIN messages AS covered ON covered.id = extraction.coverage_message_id
    AND covered.conversation_id = topic.id AND covered.import_id IS NULL
  JOIN messages AS source ON source.id = proposal.message_id AND source.conversation_id = topic.id AND source.import_id IS NULL
    AND source.role = 'user' AND source.status = 'done' AND source.bot_id IS NULL
  WHERE extraction.status = 'done' AND extraction.reason IS NOT 'correction' AND extraction.group_id IS NULL`

export function recordFacts(database: Database, extractionId: string, acceptedProposalIds: readonly string[]): void {
  if (acceptedProposalIds.length === 0) return
  // The pruning opens a transaction of its own inside this one, so `database.transaction` must
  // allow nesting.
  database.transaction(() => {
    pruneFacts(database)
    // The shared text ends inside its WHERE clause, which is why the query goes on with AND. A
    // proposal that is already recorded is ignored and keeps its number. New numbers follow the
    // order of proposal ids, not the order of the list passed in. The time stored is when the
    // extraction finished, so a late recording does not make a fact younger.
    database.run(
      `INSERT OR IGNORE INTO memory_dream_source_facts (extraction_id, proposal_id, scope, owner_id, extracted_at)
      SELECT extraction.id, proposal.id, proposal.scope, proposal.owner_id, extraction.finished_at FROM ${freshMemories}
        AND extraction.id = ? AND proposal.id IN (SELECT value FROM json_each(?)) ORDER BY proposal.id`,
      extractionId,
      JSON.stringify(acceptedProposalIds),
    )
  })
}

/** The owner's facts that no run has read yet and that are still true, out of the memories that the caller knows. */
export function unreadFacts(
  database: Database,
  { scope, ownerId }: MemoryOwner,
  catalog: readonly string[],
  now: number,
): SourceFact[] {
  if (catalog.length === 0) return []
  // In SQLite, CROSS JOIN keeps the facts as the outer loop. An owner without a watermark starts
  // from 0; with one at 5, the first fact read is 6. `category` is compared with IS because NULL =
  // NULL would not be true. The times are ISO strings in UTC, so comparing them as text orders
  // them by time.
  return database.all(
    `SELECT fact.seq, fact.extraction_id AS extractionId, memory.id AS memoryId
    FROM memory_dream_source_facts AS fact CROSS JOIN ${freshMemories}
      AND extraction.id = fact.extraction_id AND proposal.id = fact.proposal_id
      AND fact.scope = ?1 AND fact.owner_id = ?2 AND fact.extracted_at >= ?3 AND fact.seq > coalesce(
        (SELECT through_seq FROM memory_dream_source_watermarks WHERE scope = ?1 AND owner_id = ?2), 0)
      AND memory.text = proposal.text AND memory.category IS proposal.category
      AND memory.archived_at IS NULL AND (memory.expires_at IS NULL OR memory.expires_at > ?4)
      AND memory.id IN (SELECT value FROM json_each(?5))
    ORDER BY fact.seq LIMIT ${factLimit}`,
    scope,
    ownerId,
    new Date(now - factAgeMs).toISOString(),
    new Date(now).toISOString(),
    JSON.stringify(catalog),
  )
}

/**
 * An owner whose watermark is deleted is read from 0 again. Facts and watermarks therefore share
 * one cutoff and one transaction: facts that finished no later than their watermark was set are
 * gone by the time it goes.
 */
export function pruneFacts(database: Database, now = Date.now()): void {
  const cutoff = new Date(now - factAgeMs).toISOString()
  database.transaction(() => {
    // A fact exactly at the cutoff is kept here, just as `unreadFacts` still accepts it.
    database.run('DELETE FROM memory_dream_source_facts WHERE extracted_at < ?', cutoff)
    database.run('DELETE FROM memory_dream_source_watermarks WHERE updated_at < ?', cutoff)
  })
}
