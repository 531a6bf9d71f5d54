import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { failureCode, failureReasonKey } from '../common/failureText.ts'
import { SetupError } from '../common/useTask.ts'

/** While a keyring is locked or slow, another try may succeed. */
const temporary: ReadonlySet<string> = new Set([
  'secure_storage_session_pending', 'secure_storage_timeout', 'secure_storage_busy', 'secure_storage_closed',
])

/** What a call that failed, or its reason code, means for whoever sets up a provider. */
export function setupErrorOf(error: unknown): SetupError {
  if (error instanceof SetupError) return error
  if (error instanceof RpcError && error.code === RpcErrorCodes.secretsUnavailable) {
    return new SetupError(temporary.has(error.message) ? 'models.secretStoreTemporary' : 'models.noSecretStore')
  }
  return new SetupError(failureReasonKey(typeof error === 'string' ? error : failureCode(error)) ?? 'setup.failed')
}
