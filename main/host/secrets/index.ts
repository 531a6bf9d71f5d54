/*
 * Encrypts and decrypts a brain's secrets with the system's store, after a shared probe has found
 * the store available. Plain text is given to the redactor in both directions.
 */
import { answerHost } from '../host.ts'
import { secureStorageError } from './secretStorageReason.ts'
import { createStorageProbe } from './storageProbe.ts'

export const methods = answerHost<'secrets'>(({ storage, logger, redactor }) => {
  const isAvailable = createStorageProbe(storage, logger)
  const requireStorage = async (): Promise<void> => {
    // Only a plain "no" becomes this error; one thrown by the probe passes through with its own
    // reason.
    if (!await isAvailable()) throw secureStorageError('secrets_unavailable')
  }
  return {
    'host.secrets.isAvailable': isAvailable,
    'host.secrets.encrypt': async ({ plain }) => {
      // Known to the log before anything can fail and be reported.
      redactor.add(plain)
      await requireStorage()
      return new Uint8Array(await storage.encryptStringAsync(plain))
    },
    'host.secrets.decrypt': async ({ cipher }) => {
      // Comes before the check, so the wish is noted even if the store turns out to be
      // unavailable.
      storage.wanted()
      await requireStorage()
      const { result } = await storage.decryptStringAsync(cipher)
      redactor.add(result)
      return result
    },
  }
})
