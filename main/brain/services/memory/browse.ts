/*
 * Reads memories for display and changes nothing. `browse` gathers one owner's page, its proposals
 * and its undo list in a single read transaction, so that all parts belong to the same revision.
 * `catalog` lists the owners themselves and finds a name for each by its scope.
 */
import type { MemoryOwner } from '#contract/memory/memory.ts'
import type { MemoryCatalogEntry, MemoryPage, MemoryState } from '#contract/memory/methods.ts'
import { MEMORY_PAGE } from '#contract/memory/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { memoryStatus } from '#store/memory/memoryStatus.ts'
import type { Store } from '#store/store.ts'

export interface MemoryView {
  readonly state: MemoryState
  readonly before?: string | undefined
  readonly proposalsBefore?: string | undefined
  readonly undoBefore?: string | undefined
  readonly expectedRevision?: number | undefined
}

/** One page of what an owner has, with what waits for the person and what can be taken back. */
export function browse(store: Store, owner: MemoryOwner, { state, before, proposalsBefore, undoBefore, expectedRevision }: MemoryView): MemoryPage {
  const { memories, memoryProposals, bots } = store
  return store.database.readTransaction(() => {
    const revision = memories.revision(owner)
    // Pages of different revisions would not fit together, so a reader who continues with an old
    // one gets a conflict and has to start over.
    if (expectedRevision !== undefined && expectedRevision !== revision) throw new RpcError(RpcErrorCodes.busy, 'memory_conflict')
    const items = memories.list([owner], { state, before })
    const facts = new Map(memories.facts(items.map(({ id }) => id)).map((each) => [each.id, each]))
    // A full page makes its last id the cursor for the next. If the list ends exactly there, the
    // next page is empty.
    const undoable = memoryProposals.undoable(owner, undoBefore)
    return {
      ...memoryStatus(store.database, owner),
      items,
      presentation: items.map(({ id, botId, sources = [] }) => ({
        edits: 0, ...facts.get(id), id, botName: sources.length > 0 ? (bots.get(botId)?.name ?? 'Bot') : null,
      })),
      proposals: memoryProposals.pending(owner, proposalsBefore),
      undoable,
      undoNext: undoable.length === MEMORY_PAGE ? (undoable.at(-1)?.id ?? null) : null,
      revision,
    }
  })
}

/** Everybody who has memories, by name; those who are gone are left out. */
export function catalog(store: Store, after: string | undefined): MemoryCatalogEntry[] {
  return store.memories.owners(after).flatMap(({ scope, ownerId }) => {
    // The person's own memories have no record to take a name from.
    if (scope === 'user') return { scope, ownerId, name: '', archived: false }
    const known = scope === 'bot' ? store.bots.get(ownerId) : scope === 'group' ? store.groups.get(ownerId) : undefined
    const name = scope === 'project' ? store.memories.projectPath(ownerId) : known?.name
    // A long name keeps its last 1000 characters, since the end of a project's path says most.
    return name === undefined ? [] : { scope, ownerId, name: name.slice(-1000), archived: Boolean(known?.archivedAt) }
  })
}
