import { Disposables } from '#platform/base/disposables.ts'
import type { ShellPower } from '#platform/shell/api.ts'

import { secretStorageReason } from '../../host/secrets/secretStorageReason.ts'
import type { KeyringSessionGate } from './sessionGate.ts'

export interface SessionWatchOptions {
  readonly platform: NodeJS.Platform
  readonly power: Pick<ShellPower, 'onResume' | 'onLock' | 'onUnlock'>
  readonly gate: KeyringSessionGate
  /** Whether the key ring works now. */
  readonly probe: () => Promise<boolean>
  readonly log: (reason: string) => void
}

/** Follows the login session, and sees after each sleep whether the key ring still works. Gives how to stop, which waits for a look under way. */
export function watchKeyringSession({ platform, power, gate, probe, log }: SessionWatchOptions): () => Promise<void> {
  const subscriptions = new Disposables()
  let looking: Promise<void> | undefined

  const look = async (): Promise<void> => {
    const reason = await probe().then((works) => (works ? 'available' : 'secrets_unavailable'), secretStorageReason)
    if (!subscriptions.disposed) log(reason)
  }
  subscriptions.add(
    power.onResume(() => {
      gate.resume()
      looking ??= look().finally(() => {
        looking = undefined
      })
    }),
  )
  if (platform === 'darwin') subscriptions.add(power.onLock(() => gate.inactive()), power.onUnlock(() => gate.active()))
  return async () => {
    subscriptions.dispose()
    await looking
  }
}
