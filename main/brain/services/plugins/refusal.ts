import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

/** What was refused of a pasted configuration. */
type PasteFault =
  | 'command' | 'url' | 'variables' | 'timeout' | 'sites' | 'json' | 'shape' | 'unknownField' | 'target' | 'transport' | 'arguments' | 'workingDirectory'
  | 'headers' | 'moveCommandKey' | 'duplicateNames' | 'keyRequired' | 'savedKeysConsent' | 'savedKeysChanged' | 'keyConflict' | 'commandCredential'

type ImportFault = `connector_paste_${PasteFault}` | 'connector_url_credential_unsupported' | 'connector_import_layout_unsupported' | 'connector_import_expired'

/** Says what is wrong with an import, and nothing of what it holds. */
export const importRefusal = (reason: ImportFault): RpcError => new RpcError(RpcErrorCodes.pluginImportInvalid, reason)
