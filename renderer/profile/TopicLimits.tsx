/*
 * Connects `LimitsFold` to the limits of one Bot in one conversation. Settings arrive by three
 * ways, the first read, the change event and the answer to a save, and each replaces the whole
 * state. A save sends the version it was based on, so the newest settings must be held before the
 * next one.
 */
import { useEffect, useState } from 'react'

import type { ExecutionLimits, ExecutionSettings } from '#contract/execution/limits.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'
import { useT } from '../kit/texts.ts'
import { LimitsFold } from './LimitsFold.tsx'

/** How far the Bot may go in this topic before it stops and asks. */
export function TopicLimits({ botId, conversationId }: { botId: string; conversationId: string }) {
  const t = useT()
  const { settings, ...reading } = useLimits(botId, conversationId)
  return <LimitsFold summary={t('execution.topicLimitsHint')} limits={settings?.limits} {...reading} />
}

function useLimits(botId: string, conversationId: string) {
  const { peer } = useRpc()
  const [{ settings, failed }, setKnown] = useState<{ settings?: ExecutionSettings | undefined; failed: boolean }>({ failed: false })
  const [revision, setRevision] = useState(0)
  // The event isn't limited to this topic, so both ids have to match before its settings are
  // taken.
  useRpcEvent('execution.changed', (next) => {
    if (next.botId === botId && next.conversationId === conversationId) setKnown({ settings: next, failed: false })
  })
  // Runs again for another peer, Bot or conversation, and whenever `reload` raises `revision`. The
  // cleanup aborts the running read, and the `aborted` checks keep a late answer for the old topic
  // out of the state. A failure keeps the last settings and only sets `failed`; a lost connection
  // isn't reported as one.
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    peer?.call('execution.get', { botId, conversationId }, { signal, timeoutMs: 10_000 }).then(
      (next) => !signal.aborted && setKnown({ settings: next, failed: false }),
      (error: unknown) => !signal.aborted && !isDisconnected(error) && setKnown((last) => ({ ...last, failed: true })),
    )
    return () => reading.abort()
  }, [peer, botId, conversationId, revision])
  const reload = (): void => setRevision((now) => now + 1)
  const save = async (change: Partial<ExecutionLimits>): Promise<boolean> => {
    if (!peer || !settings) return false
    const { mode, limits, version } = settings
    try {
      // Sends the full limits with the change laid over them, along with the unchanged mode. The
      // answer carries the version for the next save.
      const next = await peer.call('execution.set', { botId, conversationId, mode, expectedVersion: version, limits: { ...limits, ...change } })
      setKnown({ settings: next, failed: false })
      return true
    } catch {
      // Somebody else may have changed them, and the next try must know that.
      reload()
      return false
    }
  }
  return { settings, failed, reload, save }
}
