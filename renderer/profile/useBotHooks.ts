/*
 * Holds one Bot's hook settings in state. A change event for that Bot and `reload` both raise the
 * revision, which makes the effect read again, while a save puts its answer straight into the same
 * state.
 */
import { useEffect, useState } from 'react'

import type { BotHooksConfig } from '#contract/bots/hooks.ts'

import { isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'

export interface BotHooks {
  /** As it is stored; nothing until it was read. */
  config: BotHooksConfig | undefined
  failed: boolean
  reload: () => void
  /** True when it was stored. */
  save: (change: Partial<BotHooksConfig>) => Promise<boolean>
}

/** What happens by itself when a Bot works. */
export function useBotHooks(botId: string): BotHooks {
  const { peer } = useRpc()
  const [{ config, failed }, setKnown] = useState<{ config?: BotHooksConfig; failed: boolean }>({ failed: false })
  const [revision, setRevision] = useState(0)
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('botHooks.changed', (changed) => changed.botId === botId && reload())
  useEffect(() => {
    const reading = new AbortController()
    // A lost connection does not count as a failure. Any other error sets `failed` but keeps the
    // last config, so that it can still be shown.
    peer?.call('botHooks.get', { botId }, { signal: reading.signal }).then(
      (answer) => !reading.signal.aborted && setKnown({ config: answer.config, failed: false }),
      (error: unknown) => !reading.signal.aborted && !isDisconnected(error) && setKnown((last) => ({ ...last, failed: true })),
    )
    return () => reading.abort()
  }, [peer, botId, revision])
  const save: BotHooks['save'] = async (change) => {
    // A partial change needs a read config to be merged into, so before the first read nothing is
    // sent.
    if (!config) return false
    try {
      const answer = await requirePeer(peer).call('botHooks.set', { botId, config: { ...config, ...change } })
      setKnown({ config: answer.config, failed: false })
      return true
    } catch {
      return false
    }
  }
  return { config, failed, reload, save }
}
