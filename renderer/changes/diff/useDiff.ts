/*
 * Reads a file's diff and reads it again on a retry or a fitting change event. Callers must keep
 * `versions` the same object, as results are matched to it by identity.
 */
import { useCallback, useEffect, useState } from 'react'

import type { ChangesDiff } from '#contract/changes/diff.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../../base/rpc.ts'
import type { FileVersions } from '../source/version.ts'

const READ_MS = 30_000

interface Reading {
  of: FileVersions
  data?: ChangesDiff | undefined
  failed?: boolean
}

/**
 * Compares hunks by digest and header instead of by all their lines.
 */
const digests = (diff: ChangesDiff | undefined): string | undefined => diff && JSON.stringify({ ...diff, hunks: diff.hunks.map(({ digest, header }) => digest + header) })

/** What became of one file. While it is read again, what was shown stays; the very same when nothing has changed. */
export function useDiff(versions: FileVersions) {
  const { peer } = useRpc()
  const [reading, setReading] = useState<Reading>({ of: versions })
  const [round, setRound] = useState(0)
  const retry = useCallback(() => setRound((now) => now + 1), [])
  useRpcEvent('changes.changed', ({ runId, conversationKey, reason }) => {
    if (versions.scope === 'turn' ? runId === versions.runId : versions.scope === 'uncommitted' && conversationKey === versions.conversationKey && reason !== 'review') retry()
  })
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    const read = async (): Promise<void> => {
      try {
        const data = await peer?.call('changes.diff', versions, { signal, timeoutMs: READ_MS })
        if (signal.aborted || !data) return
        // Keeping the old object matters to useGaps, which drops expanded lines when the hunks are
        // another array. A success also clears an earlier failure.
        setReading((last) => ({ of: versions, data: last.of === versions && digests(last.data) === digests(data) ? last.data : data }))
      } catch (error) {
        // A lost connection isn't recorded as a failure; what was shown stays.
        if (!signal.aborted && !isDisconnected(error)) setReading((last) => ({ of: versions, data: last.of === versions ? last.data : undefined, failed: true }))
      }
    }
    void read()
    return () => request.abort()
  }, [peer, versions, round])
  // Right after a switch the state still belongs to the former versions and is left out.
  const { data, failed = false } = reading.of === versions ? reading : {}
  return { data, failed, retry }
}
