import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

/** Why commands are not isolated; empty for a reason without a text of its own. */
export function isolationReasonText(reason: string | null | undefined, t: Translator, windowsConsented = false): string {
  if (reason === 'windows_unisolated' && windowsConsented) return t('isolation.reason.windows_unisolated_consented')
  const key = `isolation.reason.${reason}`
  return hasText(key) ? t(key) : ''
}
