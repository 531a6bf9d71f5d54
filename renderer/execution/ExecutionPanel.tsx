/*
 * Shows up to three lines about a topic's execution: that the Bot only plans, the step it is at
 * with the subtasks running, and a failure. All of it is derived from the execution store in each
 * render; the buttons change the mode, read again or hand over to `onOpen`. With nothing to tell,
 * it takes no room.
 */
import { useStore } from '../base/stores/store.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ExecutionPanel.module.css'
import { planHeading } from './plan/progress.ts'
import { isTaskActive, type TopicExecution } from './topicExecution.ts'

export interface ExecutionPanelProps {
  execution: TopicExecution
  /** Tells the Bots of a group apart. */
  name?: string | undefined
  /** Shows the plan and the subtasks whole. */
  onOpen: () => void
}

/** Above the field: what a Bot is at in this topic, and that it only plans. */
export function ExecutionPanel({ execution, name, onOpen }: ExecutionPanelProps) {
  const t = useT()
  const { mode, plan, running, error } = useStore(execution, ({ settings, plan: known, tasks, error: failure }) => ({
    mode: settings?.mode,
    plan: known,
    running: tasks.filter(isTaskActive).length,
    error: failure,
  }))
  // Done and cancelled steps are behind the Bot; without a plan the list is empty and `current` is
  // undefined.
  const open = plan?.items.filter(({ status }) => status !== 'done' && status !== 'cancelled') ?? []
  // The step in progress goes first even when an earlier one is still open. If none is in
  // progress, the first open one stands for what comes next.
  const current = open.find(({ status }) => status === 'in_progress') ?? open[0]
  if (!current && running === 0 && mode !== 'plan' && !error) return null
  // Undefined without a current step. A missing `name` drops out, so no stray separator is left:
  // `Step 2 of 3 · Write`. The title has to stay last, because the button cuts it off and sets it
  // in a `span` of its own.
  const summary = current && [name, planHeading(plan, t), current.title].filter((part) => part !== undefined)
  return (
    <div className={styles['panel']}>
      {mode === 'plan' && (
        <div className={styles['line']}>
          <Icon name="audit" size={14} />
          <p>{t('agentWork.planHint')}</p>
          <Button variant="ghost" disabled={error !== undefined} onClick={() => void execution.changeMode('execute')}>{t('agentWork.executeInstead')}</Button>
        </div>
      )}
      {(summary || running > 0) && (
        <div className={styles['line']}>
          {summary && (
            <Button variant="ghost" title={summary.join(' · ')} className={styles['summary']} onClick={onOpen}>
              <Icon name="plan" size={14} />
              {`${summary.slice(0, -1).join(' · ')} · `}
              <span>{current.title}</span>
              <Icon name="chevronRight" size={14} />
            </Button>
          )}
          {running > 0 && <Button variant="ghost" onClick={onOpen}>{t('agentWork.runningChildren', { count: running })}</Button>}
        </div>
      )}
      {error && (
        <div className={styles['line']} data-failed>
          <p role="alert">{t(error === 'change' ? 'execution.changeError' : 'execution.readError')}</p>
          <Button variant="ghost" onClick={() => void execution.read()}>{t('common.retry')}</Button>
        </div>
      )}
    </div>
  )
}
