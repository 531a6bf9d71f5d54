/*
 * Puts cards under an assistant's reply for the plan made in it and the subtasks it handed out.
 * The context supplies the execution of the conversation and a way to open the side pane; without
 * it nothing is drawn. The cards select their part of that shared store by message, run and tool
 * call, so they follow later progress although the message itself stays the same. Stopping a
 * subtask is the one request sent from here.
 */
import { use, useId } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { TaskSummary } from '#contract/execution/task.ts'
import type { TodoPlan } from '#contract/execution/todo.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'
import { FoldedText } from '../FoldedText.tsx'
import { planHeading, stepsDone } from '../plan/progress.ts'
import { StepMark } from '../plan/StepMark.tsx'
import { taskDot } from '../tasks/taskDot.ts'
import styles from './cards.module.css'
import { type ExecutionLink, ExecutionLinkContext } from './link.ts'

const STOP_MS = 10_000
/** A longer plan is shown whole beside the conversation. */
const LISTED = 10

/** Under the reply in which a Bot made its plan or handed out parts of the work: how far these are now. */
export function ExecutionCards({ message }: { message: Message }) {
  const link = use(ExecutionLinkContext)
  // The reply must belong to a run and to the conversation whose execution the context holds,
  // otherwise the ids would be compared with another conversation's work. Without a link the last
  // comparison is false as well.
  const isHere = message.role === 'assistant' && message.runId !== null && message.conversationId === link?.execution.scope.conversationId
  return link && isHere ? <Cards message={message} link={link} /> : null
}

function Cards({ message: { id, runId, tools = [] }, link }: { message: Message; link: ExecutionLink }) {
  const { execution } = link
  // Matches the message that the current plan came from; once a plan from another message takes
  // its place, this card disappears. A plan without steps is left out, so the progress bar below
  // has a maximum of at least 1.
  const plan = useStore(execution, (state) => (state.plan?.source?.messageId === id && state.plan.items.length > 0 ? state.plan : undefined))
  // Both the run and the tool call have to match: the run alone would also fit subtasks started
  // from another message of the same run. A message without tools gets none.
  const tasks = useStore(execution, (state) => state.tasks.filter(({ parentRunId, sourceToolCallId }) => (
    parentRunId === runId && tools.some(({ toolCallId }) => toolCallId === sourceToolCallId)
  )))
  return (
    <>
      {plan && <PlanCard plan={plan} open={link.open} />}
      {tasks.length > 0 && <TasksCard tasks={tasks} open={link.open} />}
    </>
  )
}

function PlanCard({ plan, open }: { plan: TodoPlan; open: ExecutionLink['open'] }) {
  const t = useT()
  const { goal, items } = plan
  // The bar counts the whole plan while the list stops at ten: a plan of 12 steps lists 10 and
  // offers a button that names 12. The button opens the pane without a task id, which shows the
  // plan there.
  return (
    <section aria-label={t('agentWork.planTitle')} className={styles['card']}>
      <header className={styles['header']}>
        <Icon name="plan" size={16} />
        <strong>{t('agentWork.planTitle')}</strong>
        <span>{planHeading(plan, t)}</span>
      </header>
      {goal && <p className={styles['goal']}><FoldedText text={goal} /></p>}
      <progress aria-label={t('agentWork.planTitle')} value={stepsDone(plan)} max={items.length} className={styles['progress']} />
      <ol className={styles['steps']}>
        {items.slice(0, LISTED).map(({ id, title, status }) => (
          <li key={id} data-status={status}><StepMark status={status} /><FoldedText text={title} /></li>
        ))}
      </ol>
      {items.length > LISTED && <Button variant="ghost" onClick={() => open()}>{t('execution.allSteps', { count: items.length })}</Button>}
    </section>
  )
}

function TasksCard({ tasks, open }: { tasks: readonly TaskSummary[]; open: ExecutionLink['open'] }) {
  const t = useT()
  const { peer } = useRpc()
  // Shared by the rows, so while one subtask is being stopped the other stop buttons are disabled
  // too, and one error line serves the card.
  const { busy, error, run } = useAction()
  // Unique for each card, since several replies on a page can each have one and the section is
  // labelled by this id.
  const title = useId()
  // The answer isn't used: the row keeps its status until the store brings a new one, and the stop
  // button goes once that is neither queued nor running.
  const stop = ({ botId, conversationId, id: taskId }: TaskSummary): void => void run(
    (signal) => requirePeer(peer).call('execution.tasks.cancel', { botId, conversationId, taskId }, { signal, timeoutMs: STOP_MS }),
    () => 'background.actionError',
  )
  return (
    <section aria-labelledby={title} className={styles['card']}>
      <header className={styles['header']}>
        <Icon name="users" size={16} />
        <strong id={title}>{t('execution.children')}</strong>
        <span>{tasks.length}</span>
        <Button variant="ghost" onClick={() => open()}>{t('agentWork.inSidePane')}</Button>
      </header>
      <ul>
        {tasks.map((task) => (
          <li key={task.id} className={styles['task']}>
            <button type="button" onClick={() => open(task.id)}>
              <StatusDot state={taskDot[task.status]} />
              <span className={styles['title']}>{task.title}</span>
              <span className={styles['status']}>{t(`execution.task.${task.status}`)}</span>
              <Icon name="chevronRight" size={14} />
            </button>
            {(task.status === 'queued' || task.status === 'running') && (
              <Button variant="ghost" disabled={!peer || busy} onClick={() => stop(task)}>{t('execution.stopTask')}</Button>
            )}
          </li>
        ))}
      </ul>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </section>
  )
}
