/*
 * Picks what stands before the application from the shared startup display: nothing once the cover
 * is over, the cached screen if there is a snapshot with labels, and otherwise the placeholder.
 */
import type { Language } from '#contract/text/language.ts'

import { useStartupDisplay } from '../../base/startup/display.ts'
import { CachedStartupScreen } from './CachedStartupScreen.tsx'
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
