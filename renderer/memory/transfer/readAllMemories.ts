import type { MemoryOwner } from '#contract/memory/memory.ts'
import { MEMORY_PAGE } from '#contract/memory/methods.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { MAX_ENTRIES, type MemoryFileEntry } from './memoryFile.ts'

/** Everything that an owner has, archived or not, as it was at one moment: a change meanwhile makes it fail. */
export async function readAllMemories(peer: BrainPeer, { scope, ownerId }: MemoryOwner, signal: AbortSignal): Promise<MemoryFileEntry[]> {
  const entries: MemoryFileEntry[] = []
  let before: string | undefined
  let expectedRevision: number | undefined
  do {
    const page = await peer.call('memory.browse', { scope, ownerId, state: 'all', before, expectedRevision }, { signal })
    if (page.activeCount + page.archivedCount > MAX_ENTRIES) throw new Error('memory_export_limit')
    expectedRevision = page.revision
    entries.push(...page.items.map(({ text, category }) => ({ text, category })))
    before = page.items.length === MEMORY_PAGE ? page.items.at(-1)?.id : undefined
  } while (before !== undefined)
  return entries
}
