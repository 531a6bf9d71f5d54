import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, isDisconnected, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { connectorError } from './connectorError.ts'

const ACTION_MS = 30_000

export interface ConnectorAction {
  /** Nothing comes back when it failed, or when another one runs. */
  run: <Result>(operation: (peer: BrainPeer, signal: AbortSignal) => Promise<Result>, timeoutMs?: number) => Promise<Result | undefined>
  busy: boolean
  error: TextKey | undefined
  disabled: boolean
}

/** Changes connections, one change at a time, and tells when one has ended, however it went. */
export function useConnectorAction(changed?: () => void): ConnectorAction {
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  return {
    busy,
    error,
    disabled: busy || !peer,
    async run(operation, timeoutMs = ACTION_MS) {
      if (!peer || busy) return undefined
      const result = await run((signal) => operation(peer, AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)])), describe)
      changed?.()
      return result
    },
  }
}

/** The page says by itself that the brain is away, and what was read then tells how it went. */
const describe = (failure: unknown): TextKey | undefined => (isDisconnected(failure) ? undefined : connectorError(failure))
