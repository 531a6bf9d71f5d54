/*
 * Turns a failed secret call into the text key to show, by the code of the error.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

/**
 * Codes not listed here give undefined and so end at the general save error, as does a failure
 * that is no RpcError.
 */
const byCode: Readonly<Partial<Record<number, TextKey>>> = {
  [RpcErrorCodes.secretExists]: 'connectors.secrets.error.exists',
  [RpcErrorCodes.secretStale]: 'connectors.secrets.error.stale',
  [RpcErrorCodes.secretsUnavailable]: 'connectors.secrets.error.unavailable',
  [RpcErrorCodes.invalidParams]: 'connectors.secrets.error.invalid',
}

/** Why a secret could not be saved or deleted. */
export const secretError = (failure: unknown): TextKey => (failure instanceof RpcError && byCode[failure.code]) || 'connectors.secrets.error.save'
