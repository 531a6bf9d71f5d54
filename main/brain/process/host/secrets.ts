import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { sleep } from '#platform/base/wait.ts'

import { secretStorageReason, type SecureStorageReason } from '../../../host/secrets/secretStorageReason.ts'
import type { HostLink } from '../hostLink.ts'

/** A login session takes a moment to open its key ring. */
const SESSION_PENDING_WAITS_MS = [500, 1000, 1500, 2000]
const UNAVAILABLE_MS = 30_000

export const client = (link: HostLink) => ({ secrets: createSecrets(link) })

/** The system's secret store through the owner. Every failure is a "secretsUnavailable" with the store's reason. */
function createSecrets({ peer, logger }: HostLink) {
  /** What the last failure was, while asking again would only take time. */
  let unavailable: { reason: SecureStorageReason; until: number } | undefined

  const ask = async <Result>(method: string, call: () => Promise<Result>): Promise<Result> => {
    for (let attempt = 0; ; attempt++) {
      try {
        const result = await call()
        unavailable = undefined
        return result
      } catch (error) {
        const reason = secretStorageReason(error)
        const pending = reason === 'secure_storage_session_pending'
        const pause = pending ? SESSION_PENDING_WAITS_MS[attempt] : undefined
        if (pause !== undefined) {
          await sleep(pause)
          continue
        }
        if (!pending) unavailable = { reason, until: performance.now() + UNAVAILABLE_MS }
        const code = error instanceof RpcError ? error.code : RpcErrorCodes.secretsUnavailable
        logger.warn(`host RPC ${method} code=${code} reason=${reason}`)
        throw new RpcError(RpcErrorCodes.secretsUnavailable, reason)
      }
    }
  }

  return {
    async isAvailable(): Promise<boolean> {
      try {
        if (unavailable && performance.now() < unavailable.until) throw new RpcError(RpcErrorCodes.secretsUnavailable, unavailable.reason)
        return await ask('host.secrets.isAvailable', () => peer.call('host.secrets.isAvailable'))
      } catch (error) {
        if (error instanceof RpcError && error.message === 'secrets_unavailable') return false
        throw error
      }
    },
    encrypt: (plain: string) => ask('host.secrets.encrypt', () => peer.call('host.secrets.encrypt', { plain })),
    /** The copy is plain bytes whatever kind of view the caller has. */
    decrypt: (cipher: Uint8Array) =>
      ask('host.secrets.decrypt', () => peer.call('host.secrets.decrypt', { cipher: new Uint8Array(cipher) })),
  }
}
