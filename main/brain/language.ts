import { type Language, resolveLanguage } from '#contract/text/language.ts'

import type { Brain } from './brain.ts'

/** The language of the pages, for texts that are stored or sent as words. */
export const languageOf = ({ store }: Pick<Brain, 'store'>): Language =>
  resolveLanguage(store.settings.get().language, new Intl.Collator().resolvedOptions().locale)
