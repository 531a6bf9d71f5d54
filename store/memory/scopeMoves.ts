import { isDeepStrictEqual } from 'node:util'

import * as z from 'zod'

import { datetime } from '#contract/common/time.ts'
import {
  type Memory,
  MemoryCategorySchema,
  MemoryNoteSchema,
  MemorySchema,
  MemoryTextSchema,
} from '#contract/memory/memory.ts'

import type { Database } from '../base/database.ts'
import { columns, insertRow, json, parseJson, type Row, updateRow } from '../base/rows.ts'

// Every field is always there: a memory's record may leave out a note that its row holds as NULL, and both are the same.
const note = MemoryNoteSchema.nullable().default(null)
const contentSchema = z.object({ text: MemoryTextSchema, why: note, how: note })
type Content = z.infer<typeof contentSchema>

const revisionSchema = contentSchema.extend({
  category: MemoryCategorySchema.nullable().default(null),
  sources: MemorySchema.shape.sources.unwrap().default([]),
  updatedAt: datetime,
})
type Revision = z.infer<typeof revisionSchema>

export interface ScopeMoveTarget {
  /** The proposal that writes the copy, or the memory that holds it already. */
  proposalId?: string
  memoryId?: string
  /** The memory that the copy is merged into, as it was. */
  before?: Memory
}

const ofPerson = "scope = 'user' AND owner_id = 'user'"

/** Records that a memory of the person moves to a Bot: one proposal removes it there, and a copy lands in the Bot's memory. */
export function linkScopeMove(
  database: Database,
  removalId: string,
  source: Memory,
  copy: Pick<Memory, 'text' | 'why' | 'how'>,
  { proposalId, memoryId, before }: ScopeMoveTarget,
): void {
  const targetBeforeJson = json(before && revisionSchema.parse(before))
  database.transaction(() => {
    insertRow(database, 'memory_scope_moves', {
      removalId,
      sourceId: source.id,
      targetBotId: source.botId,
      targetProposalId: proposalId,
      targetMemoryId: memoryId,
      sourceJson: json(revisionSchema.parse(source)),
      copyJson: json(contentSchema.parse(copy)),
      targetBeforeJson,
    })
    if (proposalId && before) {
      updateRow(database, 'scoped_memory_proposals', proposalId, { scopeMoveTargetBeforeJson: targetBeforeJson })
    }
  })
}

export const isScopeMove = (database: Database, proposalId: string): boolean =>
  database.get('SELECT 1 FROM memory_scope_moves WHERE removal_id = ?', proposalId) !== undefined

/** Whether the person's memory may go because its copy stands, and neither has changed since. True for any other proposal. */
export function scopeMoveHasLiveCopy(database: Database, removalId: string): boolean {
  const move = database.get<{ sourceId: string; botId: string; source: string; copy: string; copyId: string | null }>(
    `SELECT source_id AS sourceId, target_bot_id AS botId, source_json AS source, copy_json AS copy,
      CASE WHEN target_proposal_id IS NULL THEN target_memory_id
      ELSE (SELECT resolved_memory_id FROM scoped_memory_proposals WHERE id = target_proposal_id AND status = 'accepted') END AS copyId
    FROM memory_scope_moves WHERE removal_id = ?`,
    removalId,
  )
  if (!move) return true
  const source = liveMemory(database, ofPerson, move.sourceId)
  const ofActiveBot =
    "scope = 'bot' AND owner_id = ? AND EXISTS (SELECT 1 FROM bots WHERE bots.id = owner_id AND bots.archived_at IS NULL)"
  const copy = liveMemory(database, ofActiveBot, move.copyId, move.botId)
  return (
    source !== undefined &&
    copy !== undefined &&
    isDeepStrictEqual(source, revisionSchema.parse(parseJson(move.source))) &&
    isSameContent(copy, contentSchema.parse(parseJson(move.copy)))
  )
}

/** Whether all memories that this proposal copied still say with the person what they said then. */
export function scopeMoveCanUndo(database: Database, targetProposalId: string): boolean {
  const moves = database.all<{ sourceId: string; source: string }>(
    'SELECT source_id AS sourceId, source_json AS source FROM memory_scope_moves WHERE target_proposal_id = ?',
    targetProposalId,
  )
  return moves.every(({ sourceId, source }) => {
    const current = liveMemory(database, ofPerson, sourceId)
    return current !== undefined && isSameContent(current, revisionSchema.parse(parseJson(source)))
  })
}

/** Whether the memory that the proposal merges a copy into is as it was when the move was proposed. */
export function scopeMoveDestinationUnchanged(database: Database, proposalId: string): boolean {
  const proposal = database.get<{ before: string | null; memoryId: string | null; ownerId: string }>(
    `SELECT scope_move_target_before_json AS before, memory_id AS memoryId, owner_id AS ownerId
    FROM scoped_memory_proposals WHERE id = ?`,
    proposalId,
  )
  if (!proposal?.before) return true
  const current = liveMemory(database, "scope = 'bot' AND owner_id = ?", proposal.memoryId, proposal.ownerId)
  return current !== undefined && isDeepStrictEqual(current, revisionSchema.parse(parseJson(proposal.before)))
}

function liveMemory(database: Database, where: string, id: string | null, ...owner: string[]): Revision | undefined {
  const row = database.get<Row>(
    `SELECT ${columns('text', 'category', 'why', 'how', 'updatedAt')}, sources_json AS sources FROM scoped_memories
    WHERE ${where} AND archived_at IS NULL AND id = ?`,
    ...owner,
    id,
  )
  return row && revisionSchema.parse({ ...row, sources: parseJson(row.sources) })
}

const isSameContent = (a: Content, b: Content): boolean =>
  (['text', 'why', 'how'] as const).every((part) => inOneLine(a[part]) === inOneLine(b[part]))

const inOneLine = (text: string | null): string => (text ?? '').replaceAll(/\s+/g, ' ').trim()
