import type { StartupLabelKey, StartupLabels } from '#contract/desktop/startupLabels.ts'
import { fill, type TextVariables } from '#contract/text/fill.ts'
import type { Language } from '#contract/text/language.ts'

/** Knows the first frame's texts only; the application's translator can stand in its place. */
export type StartupTranslator = (key: StartupLabelKey, vars?: TextVariables) => string

/** Translates before the dictionaries are there. */
export function startupTranslator(labels: StartupLabels, language: Language): StartupTranslator {
  return (key, vars = {}) => fill(labels[language][key], vars, language)
}
