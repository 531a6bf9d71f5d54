import type { PlanRelaxation } from '#contract/groups/relaxation.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useT } from '../../kit/texts.ts'
import styles from './PlanCard.module.css'

const SHOWN = 12

/** Where a plan asks for less than the one that it takes the place of. */
export function Relaxations({ relaxations, titleOf }: { relaxations: readonly PlanRelaxation[]; titleOf: (stepId: string) => string }) {
  const t = useT()
  // One change of a step can loosen several of its checks in the same words.
  const lines = [...new Set(relaxations.map((each) => relaxationText(each, each.stepTitle ?? titleOf(each.stepId), t)))]
  return (
    <div className={styles['warning']}>
      <strong>{t('group.plan.relaxedWarning')}</strong>
      <ul>{lines.slice(0, SHOWN).map((line) => <li key={line}>{line}</li>)}</ul>
      {lines.length > SHOWN && <p>{t('group.plan.relaxed.more', { count: lines.length - SHOWN })}</p>}
    </div>
  )
}

function relaxationText({ kind, detail }: PlanRelaxation, step: string, t: Translator): string {
  if (detail?.change === 'check_removed') return t('group.plan.relaxed.checkRemoved', { step, check: t(`group.plan.check.${detail.check}`) })
  if (detail?.change === 'output_removed') return t('group.plan.relaxed.outputRemoved', { step, path: detail.path })
  return t(`group.plan.relaxed.${kind}`, { step })
}
