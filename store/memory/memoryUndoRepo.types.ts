import type { Memory, MemoryOwner } from '#contract/memory/memory.ts'

export interface MemoryUndo {
  /** Null when the change made the memory. */
  before: Memory | null
  /** Null when the change removed it. */
  after: Memory | null
  createdAt: string
}

/** The last 100 changes of memories that each Bot made, as rows of the settings. */
export interface MemoryUndoRepo {
  key(botId: string, proposalId: string): string
  get(botId: string, proposalId: string): MemoryUndo | undefined
  list(botId: string): (MemoryUndo & { proposalId: string })[]
  set(botId: string, proposalId: string, before: Memory | null, after: Memory | null): void
  remove(botId: string, proposalId: string): void
  clearOwner(owner: MemoryOwner): void
  clear(botId: string): void
}

export interface ScopeMoveTarget {
  proposalId?: string
  memoryId?: string
  before?: Memory
}

/** Memories of the person that were moved to a Bot: whether the copy stands and the move can be taken back. */
export interface ScopeMoves {
  linkScopeMove(removalId: string, source: Memory, copy: Pick<Memory, 'text' | 'why' | 'how'>, target: ScopeMoveTarget): void
  isScopeMove(proposalId: string): boolean
  scopeMoveHasLiveCopy(removalId: string): boolean
  scopeMoveCanUndo(targetProposalId: string): boolean
  scopeMoveDestinationUnchanged(proposalId: string): boolean
}
