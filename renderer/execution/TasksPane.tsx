/*
 * Renders the work of one conversation's Bot from a single store, the execution passed in. With a
 * task selected the pane shows that task alone; otherwise it shows the plan, the subtasks, the
 * running commands, the usage and the archive below one another. Clicks go back into the
 * execution, whose new state draws the pane again, so the pane itself holds no copy of the data. A
 * small hook moves the keyboard focus along when the view switches between list and task.
 */
import { useLayoutEffect, useRef } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { StatusDot } from '../kit/StatusDot.tsx'
import { useT } from '../kit/texts.ts'
import { EmptyTab } from '../sidePane/SidePane.tsx'
import { Archive } from './archive/Archive.tsx'
import { EntryMenu } from './archive/EntryMenu.tsx'
import { CommandCard } from './commands/CommandCard.tsx'
import { PlanSteps } from './plan/PlanSteps.tsx'
import { planHeading } from './plan/progress.ts'
import { TaskDetails } from './tasks/TaskDetails.tsx'
import { taskDot } from './tasks/taskDot.ts'
import styles from './TasksPane.module.css'
import { hasWork, isTaskActive, MAX_TASKS, type TopicExecution } from './topicExecution.ts'
import { UsagePanel } from './usage/UsagePanel.tsx'

/** Beside a conversation: what its Bot set out to do, whom it gave parts of it, and what it left running. */
export function TasksPane({ execution }: { execution: TopicExecution }) {
  const t = useT()
  const { peer } = useRpc()
  const state = useStore(execution, (all) => all)
  const { plan, tasks, commands, loading, error } = state
  // Taken off the execution and called without it, so it has to work without its receiver; the
  // same goes for takeCommand, which is handed to the cards below.
  const { select } = execution
  // Looked up in the current list: when the selected id is no longer among the tasks, this is
  // undefined and the pane falls back to the list.
  const selected = tasks.find(({ id }) => id === state.selected)
  const root = useFocusOnTask(selected?.id)
  // The key on the details makes React build them anew for another task, so that no state of the
  // former one carries over.
  if (selected) {
    return (
      <div ref={root} className={styles['pane']}>
        <Button variant="ghost" className={styles['back']} onClick={() => select(undefined)}>
          <Icon name="back" size={16} />
          {t('agentWork.backToTasks')}
        </Button>
        <TaskDetails key={selected.id} task={selected} />
      </div>
    )
  }
  // Stands in for the pane just while there is neither work nor an error to show; reading again
  // with work on screen leaves that work in place.
  if (!hasWork(state) && !error && loading) return <p role="status" className={styles['loading']}>{t('common.loading')}</p>
  // A plan with no steps and an empty goal counts as none, while a goal alone is enough. The
  // archive gets the same answer, since it decides there whether a plan can be brought back.
  const hasPlan = plan !== undefined && (plan.items.length > 0 || plan.goal !== '')
  return (
    <div ref={root} className={styles['pane']}>
      {error && (
        <p role="alert" className={styles['error']}>
          {t(error === 'read' ? 'execution.readError' : 'execution.changeError')}
          {error === 'read' && <Button variant="ghost" disabled={!peer} onClick={() => void execution.read()}>{t('common.retry')}</Button>}
        </p>
      )}
      {!hasWork(state) && !error && <div className={styles['none']}><EmptyTab tab="tasks" /></div>}
      {hasPlan && (
        <section>
          <div className={styles['heading']}>
            <h3>{planHeading(plan, t)}</h3>
            <EntryMenu entry={{ ...execution.scope, kind: 'plan', expectedVersion: plan.version }} />
          </div>
          <PlanSteps plan={plan} disabled={!peer} onStepChange={(id, status) => void execution.changeStep(id, status)} />
        </section>
      )}
      {tasks.length > 0 && (
        <section>
          <h3>{t('execution.children')}</h3>
          <ul>
            {tasks.map(({ id, title, status, version }) => (
              <li key={id} className={styles['heading']}>
                <button type="button" data-task={id} className={styles['task']} onClick={() => select(id)}>
                  <StatusDot state={taskDot[status]} />
                  <span className={styles['title']}>{title}</span>
                  <span className={styles['status']}>{t(`execution.task.${status}`)}</span>
                  <Icon name="chevronRight" size={14} />
                </button>
                <EntryMenu disabled={isTaskActive({ status })} entry={{ ...execution.scope, kind: 'task', id, expectedVersion: version }} />
              </li>
            ))}
          </ul>
          {state.earlier !== null && tasks.length < MAX_TASKS && (
            <Button variant="ghost" loading={loading} disabled={!peer} onClick={() => void execution.readEarlier()}>{t('execution.older')}</Button>
          )}
          {tasks.length >= MAX_TASKS && <p className={styles['note']}>{t('execution.listBound')}</p>}
        </section>
      )}
      {commands.length > 0 && (
        <section>
          <h3>{t('background.section')}</h3>
          <ul className={styles['commands']}>
            {commands.map((command) => <CommandCard key={command.id} command={command} onChange={execution.takeCommand} />)}
          </ul>
        </section>
      )}
      <UsagePanel scope={execution.scope} />
      <Archive scope={execution.scope} hasPlan={hasPlan} />
    </div>
  )
}

/** Brings the focus to the way back from a task, and from there to the task in the list. */
function useFocusOnTask(taskId: string | undefined) {
  const root = useRef<HTMLDivElement>(null)
  // The task shown at the last run. It starts undefined, so a pane that opens on the list leaves
  // the focus where it is.
  const before = useRef<string>(undefined)
  // Runs once the new view is in the document and before it is painted, so the element to focus
  // can already be found.
  useLayoutEffect(() => {
    if (taskId !== before.current) {
      // Opening task "a" focuses the first button, which is the way back. Leaving it finds
      // undefined here and "a" in the ref, so the row of "a" is focused. If that row is gone,
      // nothing happens.
      const target = taskId === undefined ? `[data-task="${before.current}"]` : 'button'
      root.current?.querySelector<HTMLElement>(target)?.focus()
    }
    // Has to come after the lookup above, which still needs the former id.
    before.current = taskId
  }, [taskId])
  return root
}
