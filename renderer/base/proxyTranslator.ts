import type { TextKey } from '#contract/text/dictionary.ts'
import type { Language } from '#contract/text/language.ts'
import { createTranslator, type Translator } from '#contract/text/translator.ts'

const aboutProxy: ReadonlySet<TextKey> = new Set(['errors.proxy_unavailable', 'errors.proxy_auth_failed'])

/** Names the configured proxy in the texts about it, which come from places that don't know it. */
export function createProxyTranslator(language: Language, address: string | null | undefined): Translator {
  const t = createTranslator(language)
  return (key, vars) => t(key, aboutProxy.has(key) ? { address: address ?? t('network.unknown'), ...vars } : vars)
}
