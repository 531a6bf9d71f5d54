import { type ComponentType, StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'

import type { Language } from '#contract/text/language.ts'

import type { StartupDisplay } from '../../base/startup/startupDisplay.ts'
import { StartupDisplayProvider } from '../../base/startup/StartupDisplayProvider.tsx'
import { StartupScreen } from './StartupScreen.tsx'

type Application = ComponentType<{ systemLocale: string }>

/**
 * Takes the place of the page's first frame with the best that there is to show, and gives back how to put the
 * application behind it.
 */
export function showStartup(display: StartupDisplay, language: Language): (App: Application) => void {
  const element = document.getElementById('root')
  if (!element) throw new Error('The page has no root element')
  const root = createRoot(element)
  const show = (App?: Application): void =>
    root.render(
      <StrictMode>
        <StartupDisplayProvider display={display}>
          <StartupScreen language={language} />
          {App && <App systemLocale={display.systemLocale} />}
        </StartupDisplayProvider>
      </StrictMode>,
    )
  flushSync(show)
  return show
}
