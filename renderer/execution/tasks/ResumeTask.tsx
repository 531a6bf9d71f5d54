/*
 * Offers to resume an interrupted subtask by retrying its run. Where the task needs verification,
 * the button stays disabled until the box is ticked, and the tick is sent along with the request.
 * The component doesn't change the task itself; it shows only that the request is under way or has
 * failed.
 */
import { useState } from 'react'

import type { TaskSummary } from '#contract/execution/task.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './TaskDetails.module.css'

const RESUME_MS = 20_000

/** Lets an interrupted subtask go on; first the person looks at what it may have done outside, where that isn't known. */
export function ResumeTask({ task }: { task: TaskSummary }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // TaskDetails keys this component by the task's version, so another version starts with the box
  // unticked and no old error.
  const [isVerified, setVerified] = useState(false)
  const { id: taskId, botId, conversationId, runId, version, needsVerification } = task
  // Run id and version say which state of the task the person acted on. Where no verification is
  // needed, verifiedSideEffects goes out as false. An uncertain failure gets a text of its own.
  const resume = (failedRunId: string): void => void run(
    (signal) => requirePeer(peer).call('runs.retry', {
      source: 'subtask', botId, conversationId, taskId, failedRunId, expectedVersion: version, verifiedSideEffects: isVerified,
    }, { signal, timeoutMs: RESUME_MS }),
    (failure) => (isUncertain(failure) ? 'chat.resumeUncertain' : 'execution.resumeFailed'),
  )
  return (
    <div className={styles['resume']}>
      <p>{t('agentWork.interrupted')}</p>
      {needsVerification && (
        <label>
          <input type="checkbox" checked={isVerified} onChange={({ target }) => setVerified(target.checked)} />
          {t('execution.verifySideEffects')}
        </label>
      )}
      <Button variant="secondary" loading={busy} disabled={!peer || runId === null || (needsVerification && !isVerified)} onClick={() => runId !== null && resume(runId)}>
        {t('execution.resumeTask')}
      </Button>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </div>
  )
}
