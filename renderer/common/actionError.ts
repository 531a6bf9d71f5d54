import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { failureReasonKey } from './failureText.ts'
import { isUncertain } from './isUncertain.ts'

/** What to tell the person about any action that failed. */
export function actionError(error: unknown): TextKey {
  if (isUncertain(error)) return 'workspace.actionUncertain'
  return (error instanceof RpcError && failureReasonKey(error.message)) || 'workspace.failed'
}

/** The same where something new was to come of it, which may be there twice after another try. */
export const creationError = (error: unknown): TextKey => (isUncertain(error) ? 'workspace.createUncertain' : actionError(error))
