/*
 * Exports an owner's memories as one Markdown file, and imports a picked file entry by entry. The
 * import is a list of decoded entries with an index into it: picking a file fills the list and
 * starts at zero, and accepting or skipping the shown entry counts the outcome and moves on. Calls
 * to the peer go through one shared action, so export, picking and accepting have one busy flag
 * and one error between them.
 */
import { useState } from 'react'

import type { MemoryOwner } from '#contract/memory/memory.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { memoryErrorKey } from '../memoryErrorKey.ts'
import { decodeMemories, encodeMemories, type MemoryFileEntry } from './memoryFile.ts'
import { readAllMemories } from './readAllMemories.ts'

const none = { added: 0, duplicate: 0, skipped: 0 }
export type ImportCounts = typeof none

/** Takes an owner's memories out into a file, and others in, one after another. */
export function useMemoryTransfer(owner: MemoryOwner) {
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [entries, setEntries] = useState<readonly MemoryFileEntry[]>([])
  const [index, setIndex] = useState(0)
  const [counts, setCounts] = useState<ImportCounts>(none)
  // Undefined before a file is picked, after a cancel and once the index has passed the last
  // entry; accept then makes no call.
  const entry = entries[index]
  // With 3 entries at index 1, a duplicate raises that count by one and leads to index 2, given
  // out as position 3 of 3.
  const next = (outcome: keyof ImportCounts): void => {
    setCounts((now) => ({ ...now, [outcome]: now[outcome] + 1 }))
    setIndex((now) => now + 1)
  }
  return {
    busy,
    error,
    entry,
    position: { current: index + 1, total: entries.length },
    counts,
    exportAll: () =>
      void run(async (signal) => {
        const text = encodeMemories(await readAllMemories(requirePeer(peer), owner, signal))
        if (!signal.aborted) download(`veskbot-memory-${owner.scope}.md`, text)
      }, memoryErrorKey),
    importFile: () =>
      void run(async (signal) => {
        const text = await requirePeer(peer).call('memory.pickImport', undefined, { signal })
        // Null leaves list, index and counts alone, so an import already under way goes on.
        if (text === null) return
        // Decoding comes before the first change of state: if it throws, the earlier list stays
        // whole.
        setEntries(decodeMemories(text))
        setIndex(0)
        setCounts(none)
      }, () => 'memorySettings.invalidImport'),
    accept: () =>
      void run(async (signal) => {
        if (!entry) return
        const { scope, ownerId } = owner
        const { status } = await requirePeer(peer).call('memory.manage', { scope, ownerId, confirmed: true, change: { action: 'import', ...entry } }, { signal })
        // Reached only after the call succeeded, so a failed entry stays current and can be
        // accepted again.
        next(status === 'duplicate' ? 'duplicate' : 'added')
      }, memoryErrorKey),
    skip: () => next('skipped'),
    cancel: () => setEntries([]),
  }
}
export type MemoryTransferState = ReturnType<typeof useMemoryTransfer>

function download(name: string, text: string): void {
  const address = URL.createObjectURL(new Blob([text], { type: 'text/markdown;charset=utf-8' }))
  Object.assign(document.createElement('a'), { href: address, download: name }).click()
  // The browser has to begin with it first.
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}
