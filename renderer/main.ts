import './main.css'
import './base/bridges.ts'

import { resolveLanguage } from '#contract/text/language.ts'

import { readAppearance } from './base/appearance.ts'
import { readStartupDisplay } from './base/startup/startupDisplay.ts'
import { readSystemDark, resolveTheme } from './kit/theme.ts'

const DISPLAY_MS = 1500
const PAINT_MS = 200

const { language, theme } = readAppearance()
document.documentElement.dataset['theme'] = resolveTheme(theme, readSystemDark())
if (window.veskbotStartup?.titleOverlay) document.documentElement.dataset['titleStrip'] = ''

void start()

/** Resolves when the frame of this moment is on the screen. A hidden page paints none. */
function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, document.hidden ? 0 : PAINT_MS)
  })
}

async function start(): Promise<void> {
  // Whatever comes next would hold up the frame that stands in the page already.
  await painted()
  const startup = window.veskbotStartup
  const [display, { showStartup }] = await Promise.all([
    readStartupDisplay(startup, navigator.language, DISPLAY_MS),
    import('./app/startup/page.tsx'),
  ])
  const showApp = showStartup(display, resolveLanguage(language, display.systemLocale))

  await painted()
  // The application calls handlers that the process may still be about to register.
  const [{ App }] = await Promise.all([import('./app/App.tsx'), startup?.ready().catch(() => {})])
  showApp(App)
}
