/*
 * Shows the last snapshot of the main screen with a live status line below it. The sidebar and
 * chat sit in an `inert` container, so they take neither focus nor clicks, while the status stays
 * outside and can be announced. The phase from `useStartupPhase` feeds both the words and the
 * dots, until `connected` overrides it. After mounting, the screen reports its timing once per
 * page load.
 */
import { useEffect } from 'react'

import type { StartupLabels } from '#contract/desktop/startupLabels.ts'
import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import { resolveLanguage } from '#contract/text/language.ts'

import { startupTranslator } from '../../base/startup/labels.ts'
import { classes } from '../../kit/classes.ts'
import main from '../MainScreen.module.css'
import { CachedChat } from './CachedChat.tsx'
import { CachedSidebar } from './CachedSidebar.tsx'
import styles from './CachedStartupScreen.module.css'
import { StepDots } from './StepDots.tsx'
import { stepKey } from './steps.ts'
import { useStartupPhase } from './useStartupPhase.ts'

export interface CachedStartupScreenProps {
  snapshot: StartupSnapshot
  labels: StartupLabels
  /** The application can ask the brain by now. */
  connected?: boolean
  systemLocale?: string
}

/** The main screen as it was last, to be read until the real one is there. */
export function CachedStartupScreen({ snapshot, labels, connected = false, systemLocale = navigator.language }: CachedStartupScreenProps) {
  const language = resolveLanguage(snapshot.language, systemLocale)
  const t = startupTranslator(labels, language)
  const phase = useStartupPhase()
  // The function is the effect itself, and what it returns is the cleanup.
  useEffect(reportOnce, [])
  const waiting = phase === null ? t('startup.connecting') : t('startup.connectingPhase', { step: t(stepKey(phase)) })
  return (
    <section className={classes(main['columns'], styles['screen'])} aria-label={t('startup.cached')}>
      <div inert className={styles['picture']}>
        <CachedSidebar snapshot={snapshot} language={language} t={t} />
        <CachedChat conversation={snapshot.conversation} language={language} t={t} />
      </div>
      <p role="status" className={styles['status']}>
        <StepDots phase={phase} done={connected} t={t} />
        <span>
          {connected ? t('startup.refreshing') : waiting} <small>{t('startup.readonly')}</small>
        </span>
      </p>
    </section>
  )
}

/**
 * Kept in the module rather than in state, so that it outlives a remount of the screen.
 */
let reported = false

/** Tells the process once how long the page took to show something to read. */
function reportOnce(): (() => void) | undefined {
  if (reported) return undefined
  // The timer lets a cleanup cancel the report. Under `StrictMode` in development, effects run,
  // are cleaned up and run again, and only the second timer gets to fire.
  const timer = setTimeout(() => {
    reported = true
    // `performance.now()` counts from the start of the page's load, not from the mounting of the
    // screen.
    window.veskbotStartup?.timing({ method: 'cached_screen', durationMs: performance.now(), ok: true })
  })
  return () => clearTimeout(timer)
}
