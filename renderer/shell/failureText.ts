import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

/** The text of a reason code, where it has one. */
export function failureReasonKey(code: string): TextKey | undefined {
  const key = `errors.${code}`
  return hasText(key) ? key : undefined
}

export function runErrorText(code: string | null | undefined, t: Translator): string {
  return code ? t(failureReasonKey(code) ?? 'errors.genericFailure') : ''
}

/** What to tell the person about a call that failed. */
export function callErrorText(error: unknown, t: Translator): string {
  if (!(error instanceof RpcError)) return t('errors.genericFailure')
  return runErrorText(error.code === RpcErrorCodes.secretsUnavailable ? 'secrets_unavailable' : error.message, t)
}
