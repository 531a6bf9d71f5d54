/*
 * Shows the plan's progress as a small ring with a count, or a plain icon when there are no steps,
 * and toggles the tasks pane. What it shows comes from the execution store, while whether the pane
 * is open belongs to the parent.
 */
import type { TodoPlan } from '#contract/execution/todo.ts'

import { useStore } from '../base/stores/store.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { planHeading, stepsDone } from './plan/progress.ts'
import styles from './TasksButton.module.css'
import { hasWork, type TopicExecution } from './topicExecution.ts'

export interface TasksButtonProps {
  execution: TopicExecution
  isOpen: boolean
  onToggle: () => void
}

/** In a conversation's header: there is a plan, and how far it is. It opens the pane with all of it. */
export function TasksButton({ execution, isOpen, onToggle }: TasksButtonProps) {
  const t = useT()
  const { plan, isShown } = useStore(execution, (state) => ({ plan: state.plan, isShown: hasWork(state) }))
  // Stays while the pane is open even if no work is left, or the way to close it would vanish.
  if (!isShown && !isOpen) return null
  // Also keeps `Progress` from dividing by zero for a plan without steps.
  const hasSteps = plan !== undefined && plan.items.length > 0
  const tasks = t('agentWork.tasks')
  return (
    <Button variant="pill" aria-label={hasSteps ? `${tasks} ${progressText(plan)}` : tasks} title={hasSteps ? `${tasks} · ${planHeading(plan, t)}` : tasks} aria-expanded={isOpen} className={styles['button']} onClick={onToggle}>
      {hasSteps ? <Progress plan={plan} /> : <Icon name="plan" size={16} />}
    </Button>
  )
}

const progressText = (plan: TodoPlan): string => `${stepsDone(plan)}/${plan.items.length}`

const RADIUS = 6.5

function Progress({ plan }: { plan: TodoPlan }) {
  // Of four steps, two done and one cancelled give 3 / 4 = 0.75. With `pathLength` 1 the dash
  // takes that fraction as it is, whatever the radius.
  const total = plan.items.length
  // Nothing is left to do for a step that was skipped.
  const part = plan.items.filter(({ status }) => status === 'done' || status === 'cancelled').length / total
  return (
    <>
      <svg aria-hidden width={16} height={16} viewBox="0 0 16 16" className={styles['ring']}>
        <circle cx={8} cy={8} r={RADIUS} />
        <circle cx={8} cy={8} r={RADIUS} pathLength={1} strokeDasharray={`${part} 1`} data-done={part === 1 || undefined} />
      </svg>
      <span className={styles['count']}>{progressText(plan)}</span>
    </>
  )
}
