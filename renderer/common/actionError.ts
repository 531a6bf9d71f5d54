import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { failureReasonKey } from './failureText.ts'

/** What to tell the person about any action that failed. */
export function actionError(error: unknown): TextKey {
  if (isUncertain(error)) return 'workspace.createUncertain'
  return (error instanceof RpcError && failureReasonKey(error.message)) || 'workspace.failed'
}

/** Without an answer nobody knows whether the request took effect. */
const isUncertain = (error: unknown): boolean =>
  error instanceof RpcError
    ? error.code === RpcErrorCodes.timeout || error.code === RpcErrorCodes.closed
    : error instanceof DOMException && error.name === 'TimeoutError'
