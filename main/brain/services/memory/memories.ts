/*
 * Changes what is remembered and keeps what is needed to take changes back. A wish becomes a
 * stored proposal; `#accept` carries it out and saves the memory as it was before and after, and
 * `#takeBack` uses that pair to restore it. Imports, archiving by hand and clearing write directly
 * and leave no proposal. Changes are told apart by `updatedAt`, which therefore has to differ
 * after each one. Events and the audit entry follow through `#tell` once the writing is done.
 */
import { randomUUID } from 'node:crypto'

import type { Memory, MemoryOwner } from '#contract/memory/memory.ts'
import type { MemoryChange } from '#contract/memory/methods.ts'
import type { MemoryProposal } from '#contract/memory/proposal.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { PayloadInput } from '#contract/rpc/tables.ts'
import type { Events } from '#contract/events.ts'
import { linkScopeMove, scopeMoveCanUndo, scopeMoveHasLiveCopy } from '#store/memory/scopeMoves.ts'
import type { NewMemoryProposal } from '#store/memory/memoryProposalsRepo.ts'

import type { Brain } from '../../brain.ts'
import { isSameOwner, person } from './owners.ts'

type Reason = PayloadInput<Events, 'memory.changed'>['reason']

export interface Resolved {
  readonly proposal: MemoryProposal
  /** What came of it. */
  readonly memory: Memory | null
}

export interface Managed {
  readonly status: 'added' | 'duplicate' | 'updated' | 'removed' | 'cleared'
  readonly memory?: Memory
  /**
   * Handing this to `manage` with the action `undo` brings the removed memory back.
   */
  readonly undoProposalId?: string
}

/**
 * Typed as never returning, so that it can stand where a memory is expected.
 */
const conflict = (): never => {
  throw new RpcError(RpcErrorCodes.busy, 'memory_conflict')
}

/** What is remembered, and how it changes: each change is a proposal first, so that it can be refused or taken back. */
export class Memories {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** What a Bot wants to remember or change, which waits for the person unless it is `accepted` for them. */
  propose(wanted: NewMemoryProposal, accepted: boolean): Resolved {
    // Checked before anything is stored, so a refused text doesn't even remain as a proposal.
    this.#refuseSecrets(wanted)
    // If carrying it out fails, the transaction takes the proposal away as well, and none is left
    // pending by mistake.
    const { id, resolved } = this.#store.database.transaction(() => {
      const id = this.#store.memoryProposals.add(wanted)
      return { id, resolved: accepted ? this.#accept(id) : undefined }
    })
    const proposal = this.#known(id)
    this.#tell(proposal, accepted ? changeOf(proposal) : 'proposed', resolved?.id)
    return { proposal, memory: resolved ?? null }
  }

  /** The person's answer. Refusing what was accepted takes it back, as long as nothing has been built on it. */
  resolve(proposalId: string, accept: boolean): Resolved {
    const { memoryProposals: proposals, database } = this.#store
    const { status } = this.#known(proposalId)
    const memory = database.transaction(() => {
      // Only two answers touch a memory: yes to a pending proposal and no to an accepted one. No
      // to a pending one just settles it, and other answers change nothing.
      if (status === 'pending' && accept) return this.#accept(proposalId, { confirmed: true })
      if (status === 'accepted' && !accept) return this.#takeBack(proposalId)
      if (status === 'pending') proposals.settle(proposalId, 'rejected')
      return undefined
    })
    const proposal = this.#known(proposalId)
    // An answer that changed nothing sends no event.
    if (proposal.status !== status) this.#tell(proposal, 'resolved', memory?.id)
    return { proposal, memory: memory ?? null }
  }

  /** A change by the person's own hand. */
  manage(owner: MemoryOwner, change: MemoryChange): Managed {
    const { memories } = this.#store
    switch (change.action) {
      case 'import': {
        const { text, category } = change
        this.#refuseSecrets(change)
        const same = memories.same(owner, text)
        // The same text for the same owner is not stored twice; the one that exists is given back
        // unchanged.
        if (same) return { status: 'duplicate', memory: same }
        const at = new Date().toISOString()
        const memory: Memory = {
          ...owner, id: randomUUID(), botId: this.#botOf(owner), text, category, sourceMessageId: null, sources: [], createdAt: at, updatedAt: at, confirmedAt: at,
        }
        memories.insert(memory)
        this.#tell(memory, 'added', memory.id)
        return { status: 'added', memory }
      }
      case 'update': {
        const { text, category } = change
        const { memory } = this.#changeOwn(this.#seen(owner, change), { action: 'update', text, category })
        return { status: 'updated', ...(memory && { memory }) }
      }
      case 'remove': {
        const { proposal } = this.#changeOwn(this.#seen(owner, change), { action: 'remove' })
        return { status: 'removed', undoProposalId: proposal.id }
      }
      case 'archive': {
        const before = this.#seen(owner, change)
        // If the memory was last changed at 12:00:00.500 and the clock still says so, this gives
        // 12:00:00.501. With equal stamps, a stale copy would pass for the current one.
        const at = later(before)
        const memory = { ...before, archivedAt: change.archived ? at : null, updatedAt: at }
        memories.replace(memory)
        this.#tell(memory, 'updated', memory.id)
        return { status: 'updated', memory }
      }
      case 'undo': {
        // An id alone is not enough: the proposal has to belong to the owner whose page is open.
        if (!isSameOwner(this.#known(change.proposalId), owner)) conflict()
        const { memory } = this.resolve(change.proposalId, false)
        return { status: 'updated', ...(memory && { memory }) }
      }
      case 'clear':
        // Clearing takes everything, so it needs the revision the person saw; a memory added since
        // then causes a conflict instead of being lost.
        if (memories.revision(owner) !== change.expectedRevision) conflict()
        this.clear(owner)
        return { status: 'cleared' }
    }
  }

  clear(owner: MemoryOwner): void {
    this.#store.memories.clear(owner)
    this.#tell({ ...owner, botId: this.#botOf(owner) }, 'cleared')
  }

  /** Changes one memory at the person's wish, whatever it was before. */
  edit(owner: MemoryOwner, id: string, change: Partial<Pick<Memory, 'text' | 'category' | 'why' | 'how'>> | 'remove'): Memory {
    // Unlike `manage`, this compares no earlier copy: the last edit wins.
    const before = this.#store.memories.get(id)
    if (!before || !isSameOwner(before, owner)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_memory')
    if (change === 'remove') {
      this.#changeOwn(before, { action: 'remove' })
      return before
    }
    const { text, category, why, how } = { ...before, ...change }
    return this.#changeOwn(before, { action: 'update', text, category, why, how }).memory ?? before
  }

  /** Archives what is outdated, for the person to look at; gives what takes it back. */
  retire(memory: Memory): string {
    const { memories, memoryProposals: proposals, memoryUndos, database } = this.#store
    const { id, scope = 'bot', botId, ownerId = botId, text, category } = memory
    const at = later(memory)
    const retired = { ...memory, archivedAt: at, updatedAt: at }
    // The stored action is `remove`, yet the memory stays, only archived. Settled as accepted and
    // with both states saved, it can be undone by `resolve` like any other change.
    const proposalId = database.transaction(() => {
      const proposalId = proposals.add({ scope, ownerId, botId, text, category, messageId: null, action: 'remove', memoryId: id })
      memories.replace(retired)
      proposals.settle(proposalId, 'accepted', id)
      memoryUndos.set(botId, proposalId, memory, retired)
      return proposalId
    })
    // What is passed is the memory, not the proposal, so the event carries no proposal id; the
    // caller gets that as the result.
    this.#tell(retired, 'updated', id, 'memory_archived')
    return proposalId
  }

  /** Gives what all Bots know to the only one that needs it; false when it has changed since. */
  move(source: Memory, botId: string): boolean {
    const { memories, memoryProposals: proposals, database } = this.#store
    // The source may have been read a while ago. If it was changed or removed since, nothing is
    // moved.
    if (memories.get(source.id)?.updatedAt !== source.updatedAt) return false
    const { text, category, why = null, how = null } = source
    // Both halves share one transaction: a failed removal also takes the new copy back, so the
    // text never stands in both places.
    const [copy, removal] = database.transaction(() => {
      const content = { botId, text, category, why, how, messageId: source.sourceMessageId }
      const copyId = proposals.add({ ...content, scope: 'bot', ownerId: botId, action: 'add', memoryId: null })
      // If the Bot already knows the same text, this gives its existing memory, which then serves
      // as the copy.
      const memory = this.#accept(copyId)
      const removalId = proposals.add({ ...content, ...person, action: 'remove', memoryId: source.id })
      // Linked before the removal is accepted, because `#accept` asks about the copy for this very
      // proposal before it removes anything.
      linkScopeMove(database, removalId, { ...source, botId }, memory ?? source, { proposalId: copyId })
      this.#accept(removalId)
      return [copyId, removalId]
    })
    this.#tell(this.#known(copy), 'added')
    this.#tell(this.#known(removal), 'removed', source.id)
    return true
  }

  #changeOwn(before: Memory, change: { action: 'update' | 'remove' } & Partial<NewMemoryProposal>): Resolved {
    const { scope = 'bot', ownerId = before.botId, botId, text, category, why, how } = before
    // `change` comes last and wins; what it leaves out stays as it was. An update from `manage`
    // names only text and category, so `why` and `how` are kept.
    const wanted = { scope, ownerId, botId, text, category, why, how, messageId: null, memoryId: before.id, ...change }
    this.#refuseSecrets(wanted)
    const { id, memory } = this.#store.database.transaction(() => {
      const id = this.#store.memoryProposals.add(wanted)
      return { id, memory: this.#accept(id, { confirmed: true }) }
    })
    const proposal = this.#known(id)
    this.#tell(proposal, changeOf(proposal), before.id)
    return { proposal, memory: memory ?? null }
  }

  /** Carries a proposal out; a removal leaves no memory. */
  #accept(proposalId: string, { confirmed = false } = {}): Memory | undefined {
    // Opens no transaction of its own. It writes the memory, the proposal and the undo entry one
    // after another, so callers have to wrap it in one.
    const { memories, memoryProposals: proposals, memoryUndos } = this.#store
    const { action, scope = 'bot', botId, ownerId = botId, text, category, memoryId, messageId } = this.#known(proposalId)
    const { why = null, how = null } = proposals.notes(proposalId)
    // Saves both states for `#takeBack`: an addition has no before, a removal no after.
    const settle = (before: Memory | null, after: Memory | null): Memory | undefined => {
      proposals.settle(proposalId, 'accepted', (after ?? before)?.id)
      memoryUndos.set(botId, proposalId, before, after)
      return after ?? undefined
    }
    if (action === 'add') {
      const same = memories.same({ scope, ownerId }, text)
      // Nothing new was written, so no undo entry is made: taking this proposal back ends in a
      // conflict instead of removing a memory that was there earlier.
      if (same) {
        proposals.settle(proposalId, 'accepted', same.id)
        return same
      }
      const at = new Date().toISOString()
      const sources = [{ botId, messageId }]
      const memory: Memory = {
        scope, ownerId, id: randomUUID(), botId, text, category, why, how, sourceMessageId: messageId, sources, createdAt: at, updatedAt: at,
        confirmedAt: confirmed ? at : null,
      }
      memories.insert(memory)
      return settle(null, memory)
    }
    const before = memoryId === null ? undefined : memories.get(memoryId)
    // The memory may have gone since the proposal was made, or belong to somebody else. Moves are
    // not carried out here; `move` makes an addition and a removal of them.
    if (!before || !isSameOwner(before, { scope, ownerId }) || action === 'move') return conflict()
    if (action === 'remove') {
      // Asked before the removal, while the memory is still there; the error rolls back the
      // caller's whole transaction.
      if (!scopeMoveHasLiveCopy(this.#store.database, proposalId)) throw new RpcError(RpcErrorCodes.busy, 'memory_move_copy_required')
      memories.remove(before.id)
      return settle(before, null)
    }
    const at = later(before)
    const memory = { ...before, text, category, why, how, updatedAt: at, ...(confirmed && { confirmedAt: at }) }
    // A change that came from a message adds it as a source. Only the newest 100 stay: with 100
    // already there, the oldest drops out. Changes by the person's own hand have no message and
    // add none.
    if (messageId) memory.sources = [...(before.sources ?? []), { botId, messageId }].slice(-100)
    memories.replace(memory)
    return settle(before, memory)
  }

  #takeBack(proposalId: string): Memory | undefined {
    const { memories, memoryProposals: proposals, memoryUndos } = this.#store
    const { botId } = this.#known(proposalId)
    const undo = memoryUndos.get(botId, proposalId)
    // No entry means that there is nothing to restore, as when the addition met an existing text.
    if (!undo) return conflict()
    const { before, after } = undo
    const current = memories.get((after ?? before)?.id ?? '')
    // The memory must be exactly as the change left it. If the change set 10:05 and a later edit
    // 10:07, undoing would lose that edit, hence the conflict. After a removal both sides are
    // undefined as long as the memory is still gone.
    if (current?.updatedAt !== after?.updatedAt) conflict()
    // The only place where it would still stand.
    if (!scopeMoveCanUndo(this.#store.database, proposalId)) throw new RpcError(RpcErrorCodes.busy, 'memory_move_restore_required')
    // Three cases: an addition is removed again, an update or archiving gets its old state back,
    // and a removed memory is inserted with its old id.
    if (!before) memories.remove(current?.id ?? '')
    else if (current) memories.replace(before)
    else memories.insert(before)
    memoryUndos.remove(botId, proposalId)
    proposals.settle(proposalId, 'rejected', before?.id)
    // Gives the memory that stands again, or undefined when an addition was undone.
    return before ?? undefined
  }

  /** The memory, if it is still as the person saw it. */
  #seen(owner: MemoryOwner, { id, expected }: { id: string; expected: Memory }): Memory {
    const memory = this.#store.memories.get(id)
    const isSame = memory && isSameOwner(memory, owner) && expected.id === id && memory.updatedAt === expected.updatedAt
    return isSame ? memory : conflict()
  }

  #known(proposalId: string): MemoryProposal {
    const proposal = this.#store.memoryProposals.get(proposalId)
    if (!proposal) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_memory_proposal')
    return proposal
  }

  /** All Bots would read it, and so would everybody who reads the file in which it is exported. */
  #refuseSecrets({ text, why, how }: { text: string; why?: string | null | undefined; how?: string | null | undefined }): void {
    for (const part of [text, why ?? '', how ?? '']) {
      // A text that `redact` would alter is refused as a whole, not stored in its altered form.
      if (this.#store.redact(part) !== part) throw new RpcError(RpcErrorCodes.invalidParams, 'memory_secret')
    }
  }

  /** In whose name the person adds something. */
  #botOf({ scope, ownerId }: MemoryOwner): string {
    const { bots, groups } = this.#store
    if (scope === 'bot') return ownerId
    // A group's memory goes by its coordinator; the person's own, a project's, or that of a group
    // that can't be found goes by the main Bot.
    const botId = (scope === 'group' && groups.get(ownerId)?.coordinatorBotId) || bots.getMain()?.id
    if (!botId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    return botId
  }

  #tell({ scope = 'bot', botId, ownerId = botId, ...rest }: Partial<MemoryOwner> & { botId: string; id?: string; status?: string }, reason: Reason, memoryId?: string, reasonCode = `memory_${reason}`): void {
    const brain = this.#brain
    // Memories and proposals both come in here with an `id`. Only a proposal has a `status`, so a
    // memory's id is not sent as that of a proposal.
    const proposalId = rest.status === undefined ? undefined : rest.id
    brain.emit('memory.changed', { scope, ownerId, botId, reason, ...(memoryId && { memoryId }), ...(proposalId && { proposalId }), ...(reasonCode === 'memory_archived' && { needsOrganization: true }) })
    if (scope === 'group') brain.emit('groups.resources.changed', { groupId: ownerId, kind: 'memory' })
    // These three can change what waits for the person's answer.
    if (reason === 'proposed' || reason === 'resolved' || reason === 'cleared') brain.emit('inbox.changed', {})
    this.#store.audit.append({
      botId, kind: 'memory.changed',
      detail: { reasonCode, memoryScope: scope, memoryOwnerId: ownerId, ...(memoryId && { memoryId }), ...(proposalId && { memoryProposalId: proposalId }) },
    })
  }

  get #store() {
    return this.#brain.store
  }
}

const changeOf = ({ action }: MemoryProposal): Reason => (action === 'add' ? 'added' : action === 'remove' ? 'removed' : 'updated')

/** Another moment than that of the last change, however soon this one follows: by it changes are told apart. */
const later = ({ updatedAt }: Memory): string => new Date(Math.max(Date.now(), Date.parse(updatedAt) + 1)).toISOString()

