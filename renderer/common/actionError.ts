import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { failureReasonKey } from './failureText.ts'
import { isUncertain } from './isUncertain.ts'

/** What to tell the person about any action that failed. */
export function actionError(error: unknown): TextKey {
  if (isUncertain(error)) return 'workspace.createUncertain'
  return (error instanceof RpcError && failureReasonKey(error.message)) || 'workspace.failed'
}
