/*
 * Shows the logo and name while the application starts, and below them how far the start has come.
 * One phase from `useStartupPhase` drives both the status text and the dots.
 */
import type { StartupLabels } from '#contract/desktop/startupLabels.ts'
import type { Language } from '#contract/text/language.ts'

import { startupTranslator } from '../../base/startup/labels.ts'
import { Logo } from '../../kit/Logo.tsx'
import { StepDots } from './StepDots.tsx'
import { stepKey } from './steps.ts'
import { useStartupPhase } from './useStartupPhase.ts'

/** Goes on with the page's own first frame, for a start without a picture. */
export function StartupPlaceholder({ language, labels }: { language: Language; labels?: StartupLabels | undefined }) {
  const phase = useStartupPhase()
  // Without labels there is no translator, so the status stays empty and the dots are left out.
  const t = labels && startupTranslator(labels, language)
  return (
    <main className="startup">
      <Logo size={72} label="" />
      <h1>Vesk Bot</h1>
      <p role="status">{t && (phase === null ? t('brain.starting') : t('startup.startingPhase', { step: t(stepKey(phase)) }))}</p>
      {t && (
        <div>
          <StepDots phase={phase} t={t} />
        </div>
      )}
    </main>
  )
}
