/*
 * Asks for a turn without naming a run and keeps the run id of the answer. Undefined means not
 * known yet; null means no run, or that the reading failed.
 */
import { useEffect, useState } from 'react'

import type { ChangesTarget } from '#contract/changes/target.ts'

import { useRpc } from '../../base/rpc.ts'

const READ_MS = 30_000

/** The conversation's last run that changed files; null when there is none. It stays while later ones change more. */
export function useLatestRun({ conversationKey, topicId }: ChangesTarget, isWanted: boolean): string | null | undefined {
  const { peer } = useRpc()
  const [found, setFound] = useState<{ of: string; runId: string | null }>()
  const key = `${conversationKey} ${topicId}`
  useEffect(() => {
    if (!isWanted || !peer) return
    const request = new AbortController()
    const { signal } = request
    void peer.call('changes.turn', { conversationKey, ...(topicId !== undefined && { topicId }) }, { signal, timeoutMs: READ_MS }).then(
      ({ runId }) => !signal.aborted && setFound({ of: key, runId }),
      () => !signal.aborted && setFound({ of: key, runId: null }),
    )
    return () => request.abort()
  }, [peer, conversationKey, topicId, key, isWanted])
  // The answer carries its key, so after a switch of conversation the old run isn't returned while
  // the new one is read.
  return found?.of === key ? found.runId : undefined
}
