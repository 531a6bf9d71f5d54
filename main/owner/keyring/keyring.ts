/*
 * Joins the parts that decide when the system's secret storage may be asked and what follows when
 * it fails. The session watch moves the gate, the gate answers the storage's question whether it
 * is ready, and the storage's health reports drive the recovery, which raises or withdraws the
 * notice.
 */
import type { Shell } from '#platform/shell/api.ts'

import { createSecureStorage, type SecureStorage } from '../../host/secrets/secureStorage.ts'
import type { Logger } from '../../log/logger.ts'
import { createKeyringRecovery } from './recovery.ts'
import { createKeyringSessionGate } from './sessionGate.ts'
import { watchKeyringSession } from './sessionWatch.ts'

export interface KeyringOptions {
  readonly shell: Pick<Shell, 'secrets' | 'power'>
  readonly platform: NodeJS.Platform
  readonly launchedAtLogin: boolean
  readonly logger: Logger
  /** Saved keys can't be read, or can again. */
  readonly notice: (raised: boolean) => void
}

/** The system's key ring for the owner's whole life. */
export interface Keyring {
  readonly storage: SecureStorage
  /** No look at the key ring begins any more. */
  stop(): Promise<void>
}

export function openKeyring({ shell, platform, launchedAtLogin, logger, notice }: KeyringOptions): Keyring {
  const { power } = shell
  const gate = createKeyringSessionGate({ platform, power, launchedAtLogin })
  const recovery = createKeyringRecovery(notice)
  // `ready` is a function, so the gate is asked anew each time. The recovery's methods use no
  // `this` and still work when spread into another object.
  const storage = createSecureStorage(shell.secrets, logger, { platform, health: { ...recovery, ready: () => gate.ready } })
  const stopWatching = watchKeyringSession({
    platform,
    power,
    gate,
    probe: () => storage.isAsyncEncryptionAvailable(),
    log: (reason) => logger.info({ module: 'host', event: 'keyring_resume_probe', reason }),
  })
  return {
    storage,
    async stop() {
      // Ends the timer first, so no notice comes during the wait for a probe under way.
      recovery.dispose()
      storage.dispose()
      await stopWatching()
    },
  }
}
