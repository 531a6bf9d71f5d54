import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

/** Codes whose text is not simply theirs. */
const special: Readonly<Partial<Record<string, TextKey>>> = {
  // Whoever knows the proxy's address translates "errors.proxy_unavailable" itself.
  proxy_unavailable: 'errors.proxy_unavailable_no_address',
  proxy_auth_failed: 'errors.proxy_auth_failed_no_address',
  image_approval_declined: 'media.error.approvalDeclined',
  image_replacement_approval_declined: 'media.error.replacementApprovalDeclined',
  image_request_incomplete: 'media.error.permission_denied',
}

const areas = ['errors.', 'connectors.failure.', 'remote.status.', 'policy.reason.'] as const

/** The text of a reason code, where it has one. */
export function failureReasonKey(code: string): TextKey | undefined {
  if (Object.hasOwn(special, code)) return special[code]
  return areas.map((area) => `${area}${code}`).find(hasText)
}

export const policyReasonKey = (code: string): TextKey | undefined => known(`policy.reason.${code}`)
export const imageErrorKey = (code: string): TextKey | undefined => known(`media.error.${code}`)

const known = (key: string): TextKey | undefined => (hasText(key) ? key : undefined)

/** Why a run ended; nothing for one that went well. */
export function runErrorText(code: string | null | undefined, t: Translator): string {
  return code ? t(failureReasonKey(code) ?? 'errors.genericFailure') : ''
}

/** Why an image was not made, in fewer words. */
export const imageRunErrorText = (code: string, t: Translator): string =>
  t(imageErrorKey(code) ?? failureReasonKey(code) ?? 'media.multi.failureGeneric')

/** The reason code of a call that failed. */
export function failureCode(error: unknown): string {
  if (!(error instanceof RpcError)) return 'unknown'
  return error.code === RpcErrorCodes.secretsUnavailable ? 'secrets_unavailable' : error.message
}

/** What to tell the person about a call that failed. */
export const callErrorText = (error: unknown, t: Translator): string => runErrorText(failureCode(error), t)
