import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

/** Why the system's secret store did not do its work, as owner and brain tell each other. */
const SECURE_STORAGE_REASONS = [
  /** The login session has no key ring yet. */
  'secure_storage_session_pending',
  'secure_storage_timeout',
  'secure_storage_busy',
  'secure_storage_closed',
  /** What the store writes is not protected by the key ring. */
  'secure_storage_insecure_backend',
  'secrets_unavailable',
] as const
export type SecureStorageReason = (typeof SECURE_STORAGE_REASONS)[number]

export function secretStorageReason(error: unknown): SecureStorageReason {
  if (!(error instanceof RpcError)) return 'secrets_unavailable'
  const reason = SECURE_STORAGE_REASONS.find((known) => known === error.message)
  return reason ?? (error.code === RpcErrorCodes.timeout ? 'secure_storage_timeout' : 'secrets_unavailable')
}

export function secureStorageError(reason: SecureStorageReason): RpcError {
  return new RpcError(reason === 'secure_storage_closed' ? RpcErrorCodes.closed : RpcErrorCodes.secretsUnavailable, reason)
}
