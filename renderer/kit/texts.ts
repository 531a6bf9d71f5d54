/*
 * Hands the interface language and its translator down the React tree.
 */
import { createContext, useContext } from 'react'

import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

export interface Texts {
  language: Language
  t: Translator
}

/** The language in which everything below speaks. */
export const TextsContext = createContext<Texts | undefined>(undefined)

/**
 * Throws without a provider above, so callers never have to check for undefined.
 */
export function useTexts(): Texts {
  const texts = useContext(TextsContext)
  if (!texts) throw new Error('useTexts must be used inside TextsContext')
  return texts
}

export const useT = (): Translator => useTexts().t
