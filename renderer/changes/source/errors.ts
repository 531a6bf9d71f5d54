/*
 * Picks the text for a failure: an uncertain outcome comes first, then an RpcError whose message
 * has its own text, then the generic one.
 */
import { RpcError } from '#contract/rpc/errors.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'

import { isUncertain } from '../../common/isUncertain.ts'

/** Why something was not done in a folder. */
export function changesErrorKey(error: unknown): TextKey {
  if (isUncertain(error)) return 'changes.error.uncertain'
  const key = error instanceof RpcError ? `changes.error.${error.message}` : ''
  return hasText(key) ? key : 'changes.error.generic'
}
