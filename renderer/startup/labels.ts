import type { StartupLabelKey, StartupLabels } from '#contract/desktop/startupLabels.ts'

/** Knows the first frame's texts only; the application's translator can stand in its place. */
export type StartupTranslator = (key: StartupLabelKey, vars?: Readonly<Record<string, unknown>>) => string

/** Translates before the dictionaries are there. */
export function startupTranslator(table: StartupLabels['en']): StartupTranslator {
  return (key, vars = {}) =>
    table[key].replace(/\{(\w+)\}/g, (placeholder, name: string) => (Object.hasOwn(vars, name) ? String(vars[name]) : placeholder))
}
