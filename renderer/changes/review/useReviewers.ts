import { useCallback, useEffect, useState } from 'react'

import type { Reviewers } from '#contract/changes/reviewMethods.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'

import { useRpc } from '../../base/rpc.ts'

const READ_MS = 15_000

/** Who may review the changes of a conversation's Bot; a group has no such choice. The list stays while it is read again. */
export function useReviewers(target: ChangesTarget) {
  const { peer } = useRpc()
  const [answer, setAnswer] = useState<{ of: ChangesTarget; list: Reviewers | undefined }>()
  const [round, setRound] = useState(0)
  const reload = useCallback(() => setRound((now) => now + 1), [])
  useEffect(() => {
    if (!peer || !target.conversationKey.startsWith('dm:')) return
    const request = new AbortController()
    const { signal } = request
    void peer.call('changes.reviewers', target, { signal, timeoutMs: READ_MS }).then(
      (list) => !signal.aborted && setAnswer({ of: target, list }),
      () => !signal.aborted && setAnswer({ of: target, list: undefined }),
    )
    return () => request.abort()
  }, [peer, target, round])
  return { list: answer?.of === target ? answer.list : undefined, reload }
}
