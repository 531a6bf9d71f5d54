import { createSerialQueue } from '#platform/base/serialQueue.ts'
import type { ShellSecrets } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import { secureStorageError } from './secretStorageReason.ts'

const CALLER_TIMEOUT_MS = 8_000
const MAX_OUTSTANDING = 16
const TRACED_CALLS = 3
const SLOW_MS = 1_000
/** Encrypted once to see that the store works; nobody keeps the result. */
const PROBE = 'veskbot-keyring-readiness-v1'

/** The owner's watch over the key ring. */
export interface SecureStorageHealth {
  /** Whether the login session is ready for the key ring. */
  ready(): boolean
  failed(): void
  healthy(): void
  /** Something that is stored is asked for. */
  wanted(): void
}

export interface SecureStorage {
  isAsyncEncryptionAvailable(): Promise<boolean>
  /** On systems with several stores, the name of the one in use. */
  getSelectedStorageBackend?(): string
  encryptStringAsync(plain: string): Promise<Uint8Array>
  decryptStringAsync(cipher: Uint8Array): Promise<{ result: string }>
  /** Tells the watch over the store that a stored secret is asked for, before it is known whether it can be read. */
  wanted(): void
  /** False while a secret is being written, which a restart would cut off. */
  readonly restartable: boolean
  dispose(): void
}

export interface SecureStorageOptions {
  readonly platform: NodeJS.Platform
  readonly health?: SecureStorageHealth
}

type Method = 'available' | 'encrypt' | 'decrypt'

/** The system's secret store, one call at a time: it may hang, and then nobody waits for it longer than eight seconds. */
export function createSecureStorage(secrets: ShellSecrets, logger: Logger, { platform, health }: SecureStorageOptions): SecureStorage {
  const lifetime = new AbortController()
  const calls: Record<Method, number> = { available: 0, encrypt: 0, decrypt: 0 }
  const inOrder = createSerialQueue()
  let outstanding = 0
  let writing = 0
  let sequence = 0
  /** The store has proved itself once; from then on its failures say nothing about the session. */
  let validated = false

  const gate = (): void => {
    if (health && !validated && !health.ready()) throw secureStorageError('secure_storage_session_pending')
  }

  const call = async <Result>(method: Method, native: () => Promise<Result>): Promise<Result> => {
    gate()
    if (lifetime.signal.aborted || outstanding >= MAX_OUTSTANDING) throw secureStorageError('secure_storage_busy')
    outstanding++
    const requestId = ++sequence
    const traced = ++calls[method] <= TRACED_CALLS
    const queuedAt = performance.now()
    const log = (stage: string): void => {
      const durationMs = Math.round(performance.now() - queuedAt)
      if (!traced && stage !== 'timeout' && durationMs < SLOW_MS) return
      logger.info({ module: 'host', event: 'secure_storage_timing', method, requestId, stage, durationMs })
    }
    log('queued')

    let givenUp = false
    const run = async (): Promise<Result> => {
      if (givenUp) throw secureStorageError('secure_storage_timeout')
      gate()
      log('native_started')
      if (method === 'encrypt') writing++
      try {
        return await native()
      } finally {
        if (method === 'encrypt') writing--
      }
    }
    // The next call waits for the store itself, whatever became of this caller.
    const work = inOrder(run).finally(() => outstanding--)

    const { promise: ended, reject } = Promise.withResolvers<never>()
    const close = (): void => {
      givenUp = true
      reject(secureStorageError('secure_storage_closed'))
    }
    const timer = setTimeout(() => {
      givenUp = true
      log('timeout')
      if (!validated) health?.failed()
      reject(secureStorageError('secure_storage_timeout'))
    }, CALLER_TIMEOUT_MS)
    lifetime.signal.addEventListener('abort', close, { once: true })
    try {
      const result = await Promise.race([work, ended])
      log('native_finished')
      return result
    } catch (error) {
      if (!givenUp) log('failed')
      throw error
    } finally {
      clearTimeout(timer)
      lifetime.signal.removeEventListener('abort', close)
    }
  }

  const encrypt = async (plain: string): Promise<Uint8Array> => {
    const cipher = await secrets.encrypt(plain)
    if (platform === 'linux' && isUnprotected(cipher)) throw secureStorageError('secure_storage_insecure_backend')
    return cipher
  }

  const checkAvailability = async (): Promise<boolean> => {
    try {
      if (!await secrets.isAvailable()) {
        health?.failed()
        return false
      }
      if (health && !validated) {
        await encrypt(PROBE)
        lifetime.signal.throwIfAborted()
        validated = true
        health.healthy()
      }
      return true
    } catch (error) {
      // An unprotected store is a matter of configuration and will not pass.
      const lasting = error instanceof Error && error.message === 'secure_storage_insecure_backend'
      if (!lasting && !lifetime.signal.aborted) health?.failed()
      throw error
    }
  }

  return {
    isAsyncEncryptionAvailable: () => call('available', checkAvailability),
    ...(platform === 'linux' && { getSelectedStorageBackend: () => secrets.backend ?? 'unknown' }),
    encryptStringAsync: (plain) => call('encrypt', () => encrypt(plain)),
    decryptStringAsync: (cipher) => call('decrypt', () => secrets.decrypt(cipher)),
    wanted: () => health?.wanted(),
    get restartable() {
      return writing === 0
    },
    dispose: () => lifetime.abort(),
  }
}

/** What some stores write when there is no key ring: it can be read with a key that everybody knows. */
const isUnprotected = (cipher: Uint8Array): boolean => String.fromCharCode(...cipher.subarray(0, 3)) === 'v10'
