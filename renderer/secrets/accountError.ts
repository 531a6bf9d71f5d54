/*
 * Turns a failed account call into a text key: by code for unavailable storage, otherwise by
 * message.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

/**
 * Keys must equal the message of the RpcError exactly; a message not listed gets the generic text.
 */
const byReason: Readonly<Partial<Record<string, TextKey>>> = {
  credential_totp_invalid: 'credentials.error.totp',
  credential_site_invalid: 'credentials.error.site',
  credential_secret_required: 'credentials.error.secret',
}

/** Why an account could not be saved or deleted. */
export function accountError(failure: unknown): TextKey {
  if (!(failure instanceof RpcError)) return 'credentials.error.generic'
  return failure.code === RpcErrorCodes.secretsUnavailable ? 'credentials.error.storage' : (byReason[failure.message] ?? 'credentials.error.generic')
}
