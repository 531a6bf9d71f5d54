/*
 * Puts together all there is to see and do for one subtask: status, stop or resume, approvals,
 * last step, result, message field and history. Whether the task is live decides most of it: a
 * live one can be stopped and written to, one that isn't shows the receipt of its run. The calls
 * change nothing here directly; the view follows the task it is given.
 */
import type { TaskSummary } from '#contract/execution/task.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'
import { Markdown } from '../../markdown/Markdown.tsx'
import { RunReceipt } from '../../messages/receipts/RunReceipt.tsx'
import { FoldedText } from '../FoldedText.tsx'
import { isTaskActive } from '../topicExecution.ts'
import { LastStep } from './LastStep.tsx'
import { ResumeTask } from './ResumeTask.tsx'
import { TaskApprovals } from './TaskApprovals.tsx'
import { taskDot } from './taskDot.ts'
import styles from './TaskDetails.module.css'
import { TaskHistory } from './TaskHistory.tsx'
import { TaskMessageField } from './TaskMessageField.tsx'

/**
 * Limits the wait for the answer to the stop request, not the time the task may take to end.
 */
const LIMIT_MS = 10_000

/** One subtask: what became of it and, while it works, a word to it and its end. */
export function TaskDetails({ task }: { task: TaskSummary }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const { id: taskId, botId, conversationId, status, result } = task
  // An archived task doesn't count as live, whatever its status says. It can't be resumed either,
  // even when it was interrupted.
  const isLive = !task.archivedAt && isTaskActive(task)
  // The answer isn't used. The button shows loading through busy during the call and through the
  // status 'stopping' afterwards, and it goes once the task is no longer live.
  const stop = (): void =>
    void run(
      (signal) => requirePeer(peer).call('execution.tasks.cancel', { botId, conversationId, taskId }, { signal, timeoutMs: LIMIT_MS }),
      () => 'background.actionError',
    )
  // A receipt needs a run, so a task with a null runId shows none. A null or empty result gives
  // the line that there is no result, worded by whether one may still come.
  return (
    <section aria-label={task.title} className={styles['details']}>
      <h3><FoldedText text={task.title} /></h3>
      <div className={styles['status']}>
        <StatusDot state={taskDot[status]} />
        <span role="status">{t(`execution.task.${status}`)}</span>
        {isLive && (
          <Button variant="secondary" loading={busy || status === 'stopping'} disabled={!peer} onClick={stop}>{t('execution.stopTask')}</Button>
        )}
      </div>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      {status === 'interrupted' && !task.archivedAt && <ResumeTask key={task.version} task={task} />}
      {isLive && <TaskApprovals task={task} />}
      <LastStep task={task} />
      {!isLive && task.runId !== null && <RunReceipt runId={task.runId} />}
      {result ? (
        <div className={styles['result']}>
          <h4>{t('agentWork.result')}</h4>
          <Markdown text={result} />
          {task.resultTruncated && <p>{t('execution.resultTruncated')}</p>}
        </div>
      ) : (
        <p className={styles['none']}>{t(isLive ? 'execution.noResultYet' : 'execution.noResult')}</p>
      )}
      <TaskMessageField task={task} isLive={isLive} />
      <TaskHistory
        version={task.version}
        read={(page, options) => requirePeer(peer).call('execution.tasks.history', { botId, conversationId, taskId, ...page }, options)}
      />
    </section>
  )
}
