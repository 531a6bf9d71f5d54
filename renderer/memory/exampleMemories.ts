/*
 * Answers the memory calls of a `BrainPeer` with example data held in variables. The handlers
 * share the memories, the waiting proposals and the last removed memory. 'memory.manage' alters
 * them through `apply` and then emits 'memory.changed'; browsing and status read whatever is there
 * at that moment.
 */
import type { Memory, MemoryOwner } from '#contract/memory/memory.ts'
import type { MemoryChange, MemoryPage, MemoryState } from '#contract/memory/methods.ts'
import type { MemoryProposal } from '#contract/memory/proposal.ts'

import type { BrainPeer } from '../base/rpc.ts'

const at = '2026-03-04T08:15:00.000Z'
/**
 * Made once when the module loads, so the examples share one Bot unless `rest` names another.
 */
const botId = crypto.randomUUID()

export type Say = (zh: string, en: string) => string

/**
 * `rest` is spread last and wins over the defaults; an `archivedAt` in it gives an archived
 * memory.
 */
export const exampleMemory = (text: string, category: Memory['category'], rest: Partial<Memory> = {}): Memory => ({
  scope: 'bot', ownerId: botId, id: crypto.randomUUID(), botId, text, category, sourceMessageId: null, sources: [{ botId, messageId: null }], createdAt: at, updatedAt: at, ...rest,
})

/**
 * By default a pending 'add' without a target; for other actions `rest` has to bring the fields
 * they need.
 */
export const exampleProposal = (text: string, rest: Partial<MemoryProposal> = {}): MemoryProposal => ({
  scope: 'bot', ownerId: botId, id: crypto.randomUUID(), botId, text, category: 'how_to', messageId: null, action: 'add', memoryId: null, resolvedMemoryId: null, status: 'pending', createdAt: at, ...rest,
})

/** Keeps the memories of every owner, and forgets them with the page. */
export function answerMemories(brain: BrainPeer, first: readonly Memory[], proposals: readonly MemoryProposal[] = []): void {
  // Copied, because `unshift` would otherwise alter the caller's array.
  let memories = [...first]
  let waiting = [...proposals]
  // Holds one memory: the next removal replaces it.
  let removed: Memory | undefined
  const changed = ({ scope, ownerId }: MemoryOwner): void => brain.emit('memory.changed', { scope, ownerId, botId, reason: 'updated' })
  const counts = () => ({
    activeCount: memories.filter(({ archivedAt }) => !archivedAt).length, archivedCount: memories.filter(({ archivedAt }) => archivedAt).length, unusedCount: 0, needsOrganization: false,
  })
  const pageOf = (state: MemoryState): MemoryPage => {
    // The date becomes a boolean and is compared with whether the archive is wanted. A null date
    // gives false, which matches 'active'.
    const items = memories.filter(({ archivedAt }) => state === 'all' || Boolean(archivedAt) === (state === 'archived'))
    // The facts vary by position: indexes 0 to 3 get 0, 1, 2 and 0 edits, and odd ones have no
    // last use, so both kinds can be seen.
    return {
      ...counts(), items, proposals: waiting, undoable: [], undoNext: null, revision: 1,
      presentation: items.map(({ id, sources = [] }, index) => ({
        id, botName: sources.length > 0 ? 'Rosalind' : null, edits: index % 3, recallMetrics: { injectedCount: 4, usedCount: 1, measuredSince: at, lastUsedAt: index % 2 ? null : at },
      })),
    }
  }
  const apply = (owner: MemoryOwner, change: MemoryChange): void => {
    // The owner replaces the default scope and id. Empty `sources` make `pageOf` leave out the
    // Bot's name, so the entry counts as added by the person.
    if (change.action === 'import') memories.unshift(exampleMemory(change.text, change.category, { ...owner, sources: [] }))
    if (change.action === 'clear') memories = []
    if (change.action === 'undo' && removed) memories.unshift(removed)
    if (change.action === 'remove') {
      // Looked up before the filter, since afterwards it is no longer in the list.
      removed = memories.find(({ id }) => id === change.id)
      memories = memories.filter(({ id }) => id !== change.id)
    }
    // Makes a new record instead of altering the old one, so the objects passed in as `first` stay
    // as they were.
    if (change.action === 'archive') memories = memories.map((each) => (each.id === change.id ? { ...each, archivedAt: change.archived ? at : null } : each))
    if (change.action === 'update') memories = memories.map((each) => (each.id === change.id ? { ...each, text: change.text, category: change.category } : each))
  }
  brain.handle('memory.status', () => ({ ...counts(), maintenance: { lastExtractionAt: at, lastSavedAt: at } }))
  brain.handle('memory.dream.last', () => ({
    id: botId, startedAt: at, finishedAt: at, status: 'done', merged: 4, retired: 1, proposed: 0, tokens: 0, costUsd: 0, undoable: true,
  }))
  brain.handle('memory.browse', ({ state }) => pageOf(state))
  brain.handle('memory.details', ({ id }) => ({
    sources: [{ key: id, botName: 'Rosalind', conversationTitle: 'Roses', createdAt: at }],
    history: [{ version: 1, text: memories.find((each) => each.id === id)?.text ?? '', category: null, archivedAt: null, changedAt: at, baseline: false }],
  }))
  // What is left of the request beside `change` is the owner.
  brain.handle('memory.manage', ({ change, ...owner }) => {
    apply(owner, change)
    // Emitted after `apply`, so a listener that browses at once gets the new content.
    changed(owner)
    // The undo id is random, because undoing goes by `removed` and not by this id.
    return { status: 'updated', ...(change.action === 'remove' && { undoProposalId: crypto.randomUUID() }) }
  })
  // An unknown id is answered with an empty example instead of an error. Accepting takes the
  // proposal off the list but adds no memory.
  brain.handle('memory.resolve', ({ proposalId, accept }) => {
    const proposal = waiting.find(({ id }) => id === proposalId) ?? exampleProposal('')
    waiting = waiting.filter(({ id }) => id !== proposalId)
    return { proposal: { ...proposal, status: accept ? 'accepted' : 'rejected' }, memory: null }
  })
}
