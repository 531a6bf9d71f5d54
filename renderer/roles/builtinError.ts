import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { isUncertain } from '../common/isUncertain.ts'

/** What to tell the person when no Bots came of a role. */
export function builtinError(error: unknown): TextKey {
  if (isUncertain(error)) return 'workspace.createUncertain'
  if (!(error instanceof RpcError)) return 'builtin.error.failed'
  if (error.code === RpcErrorCodes.busy) return 'builtin.error.busy'
  return error.message === 'builtin_limit' ? 'builtin.error.limit' : 'builtin.error.failed'
}
