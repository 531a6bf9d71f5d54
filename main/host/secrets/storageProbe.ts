import type { Logger } from '../../log/logger.ts'
import type { SecureStorage } from './secureStorage.ts'

/** Asks whether secrets can be kept. The first question is logged from its beginning: a key ring may never answer it. */
export function createStorageProbe(storage: SecureStorage, logger: Logger): () => Promise<boolean> {
  let first = true
  return async () => {
    const traced = first
    first = false
    const log = (entry: object): void => {
      if (traced) logger.info({ module: 'host', event: 'secure_storage_probe', ...entry })
    }
    const start = performance.now()
    let status = 'failed'
    log({ stage: 'started' })
    try {
      const available = await storage.isAsyncEncryptionAvailable() && isProtected(storage)
      status = available ? 'available' : 'unavailable'
      return available
    } finally {
      log({ stage: 'finished', status, durationMs: Math.round(performance.now() - start) })
    }
  }
}

/** Some backends keep secrets where everybody who can read the file can read them. */
function isProtected(storage: SecureStorage): boolean {
  const backend = storage.getSelectedStorageBackend?.()
  return backend !== 'basic_text' && backend !== 'unknown'
}
