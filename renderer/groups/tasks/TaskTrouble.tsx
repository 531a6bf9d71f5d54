/*
 * Picks the trouble in a task's activity and offers a way on. A failed run is tried again with
 * `runs.retry` or through the model dialog, a stopped workflow step with
 * `groups.workflow.resolve`. After a retry, or when the dialog closes, `again` reads the task
 * anew, because these components keep no copy of its state and show what the `task` prop says.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { runErrorText } from '../../common/failureText.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { ModelRecoveryDialog } from '../../messages/recovery/ModelRecoveryDialog.tsx'
import { MoreBudget } from '../MoreBudget.tsx'
import styles from './GroupTasks.module.css'

const LIMIT_MS = 30_000

export interface TaskTroubleProps {
  task: GroupTask
  bot: Bot | undefined
  /** Reads the task again. */
  again: () => void
}

/** Why a member could not go on with its task, and what helps. */
export function TaskTrouble({ task, bot, again }: TaskTroubleProps) {
  const { failure, stop } = task.activity ?? {}
  // A failure goes before a stop when both are there; a task without activity has neither and
  // shows nothing.
  if (failure) return <Failed task={task} bot={bot} failure={failure} again={again} />
  return stop ? <ReadTooMuch task={task} stop={stop} again={again} /> : null
}

type Activity = NonNullable<GroupTask['activity']>

/**
 * A bot of kind `agent` is run again at once; any other opens the dialog first. Without a bot
 * there is nobody to run, so the second button shows but is disabled. Only the code
 * `budget_exhausted` adds `MoreBudget`.
 */
function Failed({ task, bot, failure: { runId, code }, again }: TaskTroubleProps & { failure: NonNullable<Activity['failure']> }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [isChoosing, setChoosing] = useState(false)
  const { id: taskId, groupId, threadConversationId: conversationId } = task
  const retry = async (): Promise<void> => {
    if (!bot) return
    const request = { source: 'group', botId: bot.id, conversationId, groupId, taskId, failedRunId: runId } as const
    await run((signal) => requirePeer(peer).call('runs.retry', request, { signal, timeoutMs: LIMIT_MS }), () => 'recovery.failed')
    // Called whatever `run` gave back, since the request may have changed the task even when its
    // answer got lost.
    again()
  }
  return (
    <div role="alert" className={styles['trouble']}>
      <strong>{t('group.taskFailed', { name: bot?.name ?? t('group.member') })}</strong>
      <p>{runErrorText(code, t)}</p>
      {code === 'budget_exhausted' && <MoreBudget runId={runId} again={again} />}
      <div className={styles['actions']}>
        {/* An external agent brings its own model. */}
        {bot?.kind === 'agent' ? (
          <Button variant="secondary" loading={busy} disabled={!peer} onClick={() => void retry()}>{t('common.retry')}</Button>
        ) : (
          <Button variant="secondary" disabled={!bot} onClick={() => setChoosing(true)}>{t('group.recoverTask')}</Button>
        )}
      </div>
      {error && <p>{t(error)}</p>}
      {isChoosing && bot && (
        <ModelRecoveryDialog
          conversationId={conversationId}
          task={{ groupId, taskId }}
          runId={runId}
          bot={bot}
          close={() => {
            // `close` says nothing about what was done in the dialog, so the task is read again
            // either way.
            setChoosing(false)
            again()
          }}
        />
      )}
    </div>
  )
}

/**
 * A retry needs both the workflow run and the step. With only one of them the explanation stands
 * alone, without a button. An empty `reading` is replaced by general words for the files, which is
 * why it is `||` and not `??`.
 */
function ReadTooMuch({ task: { groupId }, stop: { reading, workflowRunId, stepId }, again }: { task: GroupTask; stop: NonNullable<Activity['stop']>; again: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const retry = async (): Promise<void> => {
    if (!workflowRunId || !stepId) return
    const request = { groupId, workflowRunId, stepId, action: 'retry', confirmed: true } as const
    await run((signal) => requirePeer(peer).call('groups.workflow.resolve', request, { signal, timeoutMs: LIMIT_MS }), () => 'group.workflow.decisionError')
    again()
  }
  return (
    <div role="alert" className={styles['trouble']}>
      <p>{t('group.workflow.contextFullHelp', { files: reading || t('group.workflow.contextFullFiles') })}</p>
      {workflowRunId && stepId && (
        <div className={styles['actions']}><Button variant="secondary" loading={busy} disabled={!peer} onClick={() => void retry()}>{t('group.workflow.retryNarrower')}</Button></div>
      )}
      {error && <p>{t(error)}</p>}
    </div>
  )
}
