import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { looksLikeCredentialValue } from '#contract/secrets/credential.ts'

type Reason = 'layout_unsupported' | 'manifest_not_found' | 'mcp_duplicate' | 'path_outside_plugin' | 'file_too_large'

const MAX_SHOWN = 120

/** A package that can't be imported, for a reason that people are told. */
export const importFailure = (reason: Reason = 'layout_unsupported'): RpcError => new RpcError(RpcErrorCodes.pluginImportInvalid, `connector_import_${reason}`)

/** A link could lead anywhere. It is named, as people can remove it, unless its name is a secret itself. */
export function linkFailure(item = ''): RpcError {
  const isShown = item !== '' && item.length <= MAX_SHOWN && !looksLikeCredentialValue(item)
  return new RpcError(RpcErrorCodes.pluginImportInvalid, `connector_import_symlink${isShown ? `:${item}` : ''}`)
}

/** Something changed or is no plain file: nobody does that by accident. */
export const invalidSource = (cause?: unknown): Error => new Error('connector_import_invalid_source', { cause })
