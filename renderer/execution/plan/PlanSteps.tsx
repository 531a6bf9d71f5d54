/*
 * Draws a plan's goal and its steps, each with a toggle and, while it is open, a button to skip
 * it. It keeps no state: a press only reports the step's id and the wanted status, and the list
 * changes once the parent passes another plan. While disabled is set, neither button reports
 * anything.
 */
import type { TodoItem, TodoPlan } from '#contract/execution/todo.ts'

import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { FoldedText } from '../FoldedText.tsx'
import styles from './PlanSteps.module.css'
import { StepMark } from './StepMark.tsx'

export interface PlanStepsProps {
  plan: TodoPlan
  disabled: boolean
  /**
   * Called with 'done', 'pending' or 'cancelled', never with 'in_progress'.
   */
  onStepChange: (id: string, status: TodoItem['status']) => void
}

/** What a Bot set out to do. The person may tick a step, or take it out of the plan. */
export function PlanSteps({ plan, disabled, onStepChange }: PlanStepsProps) {
  const t = useT()
  return (
    <>
      {plan.goal && <p className={styles['goal']}><FoldedText text={plan.goal} /></p>}
      <ol className={styles['steps']}>
        {plan.items.map(({ id, title, status }) => {
          // Only open steps can be skipped. The toggle works for every status: a cancelled step
          // becomes done, and a done one goes back to pending even if it was in progress before.
          const isOpen = status === 'pending' || status === 'in_progress'
          return (
            <li key={id} data-status={status}>
              <button
                type="button"
                aria-label={t('execution.stepStatus', { title })}
                aria-pressed={status === 'done'}
                title={t(`execution.${status}`)}
                disabled={disabled}
                className={styles['toggle']}
                onClick={() => onStepChange(id, status === 'done' ? 'pending' : 'done')}
              >
                <StepMark status={status} isNamed={false} />
              </button>
              <div className={styles['title']}><FoldedText text={title} /></div>
              {isOpen && (
                <Button
                  variant="ghost"
                  aria-label={t('agentWork.skipStep', { title })}
                  disabled={disabled}
                  className={styles['skip']}
                  onClick={({ currentTarget }) => {
                    // It goes with the press, and the focus stays at the step.
                    currentTarget.parentElement?.querySelector('button')?.focus({ preventScroll: true })
                    // Comes after the focus has moved, because a cancelled step is no longer open
                    // and loses this button. The first button in the list item is the toggle.
                    onStepChange(id, 'cancelled')
                  }}
                >
                  {t('execution.skip')}
                </Button>
              )}
            </li>
          )
        })}
      </ol>
    </>
  )
}
