/*
 * Chooses what is seen during startup: nothing once the cover is over, the cached screen if both a
 * snapshot and labels are there, and the placeholder otherwise.
 */
import type { Language } from '#contract/text/language.ts'

import { CachedStartupScreen } from './CachedStartupScreen.tsx'
import { useStartupDisplay } from './display.ts'
import { StartupPlaceholder } from './StartupPlaceholder.tsx'

/** Stands before the application until that has something to show. */
export function StartupScreen({ language }: { language: Language }) {
  // Without a display all four are undefined, which leads to the placeholder.
  const { snapshot, labels, systemLocale, cover } = useStartupDisplay() ?? {}
  if (cover === 'over') return null
  return snapshot && labels ? (
    <CachedStartupScreen snapshot={snapshot} labels={labels} connected={cover === 'connected'} systemLocale={systemLocale} />
  ) : (
    <StartupPlaceholder language={language} labels={labels} />
  )
}
