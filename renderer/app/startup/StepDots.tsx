/*
 * Draws one dot per startup step and marks each as done, current or still to come.
 */
import type { StartupTranslator } from '../../base/startup/labels.ts'
import styles from './StepDots.module.css'
import { stepKey, stepOrder } from './steps.ts'

export interface StepDotsProps {
  phase: string | null
  /** All steps lie behind. */
  done?: boolean
  t: StartupTranslator
}

export function StepDots({ phase, done = false, t }: StepDotsProps) {
  // `migrations` belongs to the first step and gives 0, while -1 marks no dot at all.
  const reached = phase === null ? -1 : stepOrder.indexOf(stepKey(phase))
  // One past the last index, so that every dot counts as done.
  const current = done ? stepOrder.length : reached
  return (
    <span aria-hidden className={styles['steps']}>
      {stepOrder.map((step, index) => (
        <span key={step} title={t(step)} data-state={index < current ? 'done' : index === current ? 'current' : undefined} />
      ))}
    </span>
  )
}
