/*
 * Stores proposed changes to memories from the moment they are added until they are settled and
 * later pruned. A proposal starts as pending and `settle` makes it accepted or rejected. The
 * reading methods that return whole proposals share one SELECT and one private reader, which
 * checks rows against the schema. Whether an accepted change can be taken back depends on a record
 * among the settings, whose key holds the Bot's and the proposal's id.
 */
import { randomUUID } from 'node:crypto'

import type { Memory, MemoryOwner } from '#contract/memory/memory.ts'
import { MEMORY_PAGE } from '#contract/memory/methods.ts'
import { type MemoryProposal, MemoryProposalSchema } from '#contract/memory/proposal.ts'

import type { SqlValue } from '../base/database.ts'
import { columnsOf, insertRow, now, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * `why` and `how` are not among these, so a proposal is read without them and `notes` fetches them
 * separately.
 */
const fields = ['id', 'scope', 'ownerId', 'botId', 'text', 'category', 'messageId', 'action', 'memoryId', 'resolvedMemoryId', 'status', 'createdAt', 'expiresAt']
/**
 * The joins are LEFT so that a proposal stays readable when its message, topic or move has no row;
 * those columns are then NULL. Conditions added to this text must use the alias `proposal`.
 */
const proposals = `SELECT ${columnsOf('proposal', ...fields)}, topic.id AS sourceConversationId, topic.group_id AS sourceGroupId,
    substr(topic.title, 1, 1000) AS sourceTitle, target_bot_id AS moveTargetBotId, target_bot.name AS moveTargetBotName,
    target.id AS moveTargetMemoryId, target.text AS moveTargetText, target.why AS moveTargetWhy, target.how AS moveTargetHow
  FROM scoped_memory_proposals AS proposal
  LEFT JOIN messages ON messages.id = proposal.message_id
  LEFT JOIN conversations AS topic ON topic.id = messages.conversation_id
  LEFT JOIN memory_scope_moves AS move ON move.removal_id = proposal.id
  LEFT JOIN bots AS target_bot ON target_bot.id = target_bot_id
  LEFT JOIN scoped_memories AS target ON target.id = target_memory_id`

/** Accepted, and what it changed is still as it was left: taking it back undoes nothing else. */
const undoable = `proposal.status = 'accepted' AND EXISTS (
  SELECT 1 FROM settings WHERE key = 'memory-undo:' || proposal.bot_id || ':' || proposal.id
    AND (value ->> '$.after.updatedAt') IS
      (SELECT updated_at FROM scoped_memories WHERE id = coalesce(value ->> '$.after.id', value ->> '$.before.id')))`

export interface NewMemoryProposal extends MemoryOwner, Pick<MemoryProposal, 'botId' | 'text' | 'category' | 'messageId' | 'action' | 'memoryId'> {
  why?: string | null | undefined
  how?: string | null | undefined
}

/** What Bots would like to remember, and every change that was made, so that it can be taken back. */
export class MemoryProposalsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  add(proposal: NewMemoryProposal): string {
    const id = randomUUID()
    // The spread carries `why` and `how` into the row too. The id, status and time come after it,
    // so a caller can't override them.
    insertRow(this.#database, 'scoped_memory_proposals', { ...proposal, id, status: 'pending', createdAt: now() })
    return id
  }

  get(id: string): MemoryProposal | undefined {
    // Undefined stands for two cases: no such row, or a row that doesn't fit the schema.
    return this.#read('proposal.id = ?', [id], 1)[0]
  }

  /** The notes that come with the text. */
  notes(id: string): Pick<Memory, 'why' | 'how'> {
    return this.#database.get('SELECT why, how FROM scoped_memory_proposals WHERE id = ?', id) ?? {}
  }

  settle(id: string, status: 'accepted' | 'rejected', resolvedMemoryId: string | null = null): void {
    updateRow(this.#database, 'scoped_memory_proposals', id, { status, resolvedMemoryId })
  }

  /** What waits for the person, newest first. */
  pending(owner: MemoryOwner, before?: string): MemoryProposal[] {
    return this.#ofOwner(owner, "proposal.status = 'pending'", before)
  }

  undoable(owner: MemoryOwner, before?: string): MemoryProposal[] {
    // `undoable` here is the SQL condition at the top of the module, not this method.
    return this.#ofOwner(owner, undoable, before)
  }

  /** What one Bot has proposed, the ones that wait first, and what can be taken back of it. */
  ofBot(botId: string): { proposals: MemoryProposal[]; undoable: MemoryProposal[] } {
    // The comparison with 'pending' gives 1 or 0, so DESC puts the waiting ones first. Up to 200
    // proposals come back, and separately up to 100 that can be taken back, of which those without
    // a message are left out.
    return {
      proposals: this.#read('proposal.bot_id = ?', [botId], 200, "proposal.status = 'pending' DESC,"),
      undoable: this.#read(`proposal.bot_id = ? AND proposal.message_id IS NOT NULL AND ${undoable}`, [botId], 100),
    }
  }

  /** What the person says to the same that was proposed before. */
  earlier({ scope, ownerId, action, memoryId, text }: NewMemoryProposal): 'pending' | 'rejected' | undefined {
    // `IS` lets a null memory id match a stored NULL, which `=` would not. The text has to be
    // identical. 'pending' sorts before 'rejected', so when both exist the answer is 'pending'.
    const sql = `SELECT status FROM scoped_memory_proposals
      WHERE scope = ? AND owner_id = ? AND status IN ('pending', 'rejected') AND action = ? AND memory_id IS ? AND text = ? ORDER BY status LIMIT 1`
    return this.#database.get<{ status: 'pending' | 'rejected' }>(sql, scope, ownerId, action, memoryId, text)?.status
  }

  /** Forgets what was decided before this time, once nobody can take it back any longer. */
  prune(before: string): void {
    // A proposal with an undo record stays however old it is, since taking it back needs both. It
    // can go once that record is removed or pushed out by newer ones.
    this.#database.run(
      `DELETE FROM scoped_memory_proposals WHERE status <> 'pending' AND created_at < ?
        AND NOT EXISTS (SELECT 1 FROM settings WHERE key = 'memory-undo:' || bot_id || ':' || scoped_memory_proposals.id)`,
      before,
    )
  }

  get #database() {
    return this.#store.database
  }

  #ofOwner({ scope, ownerId }: MemoryOwner, where: string, before: string | undefined): MemoryProposal[] {
    // Continues after the proposal with the id `before`, comparing time and id just as the rows
    // are sorted. If a and b share a time, b comes first, and a page that ends at b goes on with
    // a. An id without a row makes the comparison NULL, so the page is empty.
    const after = before === undefined ? '' : 'AND (proposal.created_at, proposal.id) < (SELECT created_at, id FROM scoped_memory_proposals WHERE id = ?)'
    return this.#read(`proposal.scope = ? AND proposal.owner_id = ? AND ${where} ${after}`, [scope, ownerId, ...(before === undefined ? [] : [before])], MEMORY_PAGE)
  }

  /**
   * `where` and `first` become part of the SQL, so outside values belong in `values`, in the order
   * of their question marks; the limit is bound last. `first` has to end with a comma, as the
   * other sort columns follow it.
   */
  #read(where: string, values: readonly SqlValue[], limit: number, first = ''): MemoryProposal[] {
    return this.#database.all<Row>(`${proposals} WHERE ${where} ORDER BY ${first} proposal.created_at DESC, proposal.id DESC LIMIT ?`, ...values, limit).flatMap((row) => {
      const proposal = MemoryProposalSchema.safeParse(row).data
      // One bad row is reported and skipped instead of failing the whole list. The limit was
      // applied before that, so a short page doesn't prove that nothing follows.
      if (!proposal) this.#store.passedOver('scoped_memory_proposals')
      return proposal ?? []
    })
  }
}
