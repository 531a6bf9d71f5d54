/*
 * Finds the text key that tells the person why an action on a skill failed.
 */
import { RpcError } from '#contract/rpc/errors.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'

import { isUncertain } from '../common/isUncertain.ts'

/** Why nothing came of a skill. */
export function skillError(failure: unknown): TextKey {
  // Comes first, so that an action which may have worked isn't reported as failed.
  if (isUncertain(failure)) return 'workspace.actionUncertain'
  // The message serves as a code; one without a text falls back to the general key.
  const key = `skills.error.${failure instanceof RpcError ? failure.message : ''}`
  return hasText(key) ? key : 'skills.error.failed'
}
