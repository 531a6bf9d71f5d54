/*
 * Reads a subtask's checkpoint and shows its tool and phase, with the summary folded away. It
 * reads again whenever the task's version changes, and the step already shown stays until the new
 * answer is there.
 */
import { useEffect, useState } from 'react'

import type { ExecutionCheckpoint, TaskSummary } from '#contract/execution/task.ts'
import { toolNameKey } from '#contract/tools/names.ts'

import { useRpc } from '../../base/rpc.ts'
import { Toggle } from '../../evidence/Toggle.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './TaskDetails.module.css'

const READ_MS = 10_000

/** What a subtask did last, or is at now. */
export function LastStep({ task: { id: taskId, botId, conversationId, version } }: { task: TaskSummary }) {
  const t = useT()
  const { peer } = useRpc()
  // Undefined before the first answer, null when the task has no checkpoint; both draw nothing.
  const [step, setStep] = useState<ExecutionCheckpoint | null>()
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    // Without a peer nothing is asked. A failed read is passed over, which leaves the last known
    // step in place.
    void peer?.call('execution.tasks.get', { botId, conversationId, taskId }, { signal, timeoutMs: READ_MS })
      .then(({ checkpoint }) => !signal.aborted && setStep(checkpoint), () => {})
    // Runs on a new version and on unmount, so that a late answer can't replace a newer one.
    return () => request.abort()
  }, [peer, botId, conversationId, taskId, version])
  if (!step) return null
  const tool = step.tool ? t(toolNameKey(step.tool)) : t('execution.checkpoint.idle')
  return (
    <div className={styles['step']}>
      <p>{[t('execution.taskCurrentStep'), tool, t(`execution.checkpoint.${step.phase}`)].join(' · ')}</p>
      {step.summary && <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>{t('execution.checkpointDetails')}</Toggle>}
      {isOpen && <pre>{step.summary}</pre>}
    </div>
  )
}
