/*
 * Lays out a single group task with its state, result, brief, history and the actions open to the
 * person. The task itself comes in as a prop, and two readings add to it: the brief, and the
 * execution with its checkpoint, result message and subtasks. The thread's conversation id ties
 * the rest together, since runs at work, waiting approvals and change events are matched against
 * it. Changes to the task itself go through calls to the peer, after which `again` has the owner
 * read the task anew.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { TurnCard } from '../../changes/cards/TurnCard.tsx'
import { ModelOverrideControl } from '../../chat/controls/ModelOverrideControl.tsx'
import { useAction } from '../../common/useAction.ts'
import { useCatalog } from '../../common/useCatalog.ts'
import { FoldedText } from '../../execution/FoldedText.tsx'
import details from '../../execution/tasks/TaskDetails.module.css'
import { WaitingApprovals } from '../../execution/tasks/TaskApprovals.tsx'
import { TaskHistory } from '../../execution/tasks/TaskHistory.tsx'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button } from '../../kit/Button.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'
import { Markdown } from '../../markdown/Markdown.tsx'
import { RunReceipt } from '../../messages/receipts/RunReceipt.tsx'
import { useReading } from '../useReading.ts'
import { CloseTaskDialog } from './CloseTaskDialog.tsx'
import styles from './GroupTasks.module.css'
import { MemberSubtasks } from './MemberSubtasks.tsx'
import { TaskBrief } from './TaskBrief.tsx'
import { taskState } from './taskState.ts'
import { TaskSupplement } from './TaskSupplement.tsx'
import { TaskTrouble } from './TaskTrouble.tsx'

export interface GroupTaskDetailsProps {
  group: Group
  members: readonly Bot[]
  task: GroupTask
  /** Reads the task again. */
  again: () => void
}

/** One task of a member: what it is about, how it stands, and what the person can do about it. */
export function GroupTaskDetails({ group, members, task, again }: GroupTaskDetailsProps) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { busy, error, run } = useAction()
  const catalog = useCatalog()
  // Holds the ending that was picked, which the dialog receives as its status; undefined means
  // that no dialog is mounted.
  const [closing, setClosing] = useState<'done' | 'cancelled'>()
  const { id: taskId, groupId, threadConversationId: threadId, assigneeBotId, title, instructions, status, summary, source, activity, finishedAt } = task
  // Undefined if the assignee isn't among the members. The general word then replaces the name,
  // and the control for the model is left out, as it is for a bot of kind `agent`.
  const bot = members.find(({ id }) => id === assigneeBotId)
  const name = bot?.name ?? t('group.member')
  // Decides between two views: an open task offers actions, troubles, approvals, the model and a
  // supplement, while an ended one shows its summary, if that has any text.
  const isOpen = status === 'open'
  const { dot, text } = taskState(task, group, members, t)
  // Collects the ids of the runs whose conversation is this task's thread. With r1 in this thread
  // and r2 in another, the result is ['r1']. An empty list hides the stop button and lets the
  // receipt of the checkpoint appear.
  const atWork = useWorkspace(({ runs }) => [...runs].flatMap(([runId, { conversationId }]) => (conversationId === threadId ? [runId] : [])))
  // The last argument changes with the task's status or activity state, so that the brief is tied
  // to both. An open task without activity gives "open undefined".
  const { data: brief, again: readBrief } = useReading(taskId, (brain, signal) => brain.call('groups.tasks.brief', { groupId, taskId }, { signal }), `${status} ${activity?.state}`)
  const { data: work, again: readWork } = useReading(taskId, (brain, signal) => brain.call('groups.tasks.execution', { groupId, taskId }, { signal }), `${status} ${activity?.state}`)
  // Compares the group and not the thread, so the end of a tool call by another member refreshes
  // both readings too. Other phases are passed over.
  useRpcEvent('chat.tool', ({ groupId: of, phase }) => {
    if (of !== groupId || phase !== 'end') return
    readBrief()
    readWork()
  })
  // Here the thread must match, and only the execution is read again, because the subtasks come
  // from it and not from the brief.
  useRpcEvent('execution.task.changed', ({ conversationId }) => conversationId === threadId && readWork())
  // A thread id is added only for a conversation other than the group's own. The result is shown
  // without a conversation id, so its link leads to the group's main conversation.
  const show = (messageId: string, conversationId?: string | null): void =>
    navigate({ name: 'chat', groupId, focus: { messageId }, ...(conversationId && conversationId !== group.conversationId && { threadId: conversationId }) })
  // Sends one abort for each run in the thread, all at once. If one call fails the whole action
  // counts as failed, though the other aborts have been sent already.
  const stop = (): void => void run((signal) => Promise.all(atWork.map((runId) => requirePeer(peer).call('chat.abort', { runId }, { signal }))))
  const resultId = work?.resultMessageId
  // Null hides the link to the source, which happens when the source is missing, unavailable or of
  // unknown kind.
  const sourceId = source?.available && source.kind !== 'unknown' ? source.messageId : null
  return (
    <section aria-label={title} className={details['details']}>
      <h3><FoldedText text={title} /></h3>
      <div className={styles['who']}>
        <BotAvatar bot={bot} unknown size={24} label="" />
        <StatusDot state={dot} />
        <span role="status">{text} · {name}</span>
      </div>
      {isOpen && (
        <div className={styles['actions']}>
          {atWork.length > 0 && <Button variant="secondary" loading={busy} disabled={!peer} onClick={stop}>{t('group.stopMember', { name })}</Button>}
          <Button variant="secondary" disabled={!peer} onClick={() => setClosing('done')}>{t('group.markDone')}</Button>
          <Button variant="secondary" disabled={!peer} onClick={() => setClosing('cancelled')}>{t('group.cancelTask')}</Button>
        </div>
      )}
      {error && <p role="alert" className={details['error']}>{t(error)}</p>}
      {isOpen && <TaskTrouble key={activity?.failure?.runId} task={task} bot={bot} again={again} />}
      {isOpen && <WaitingApprovals botId={assigneeBotId} isWanted={({ conversationId }) => conversationId === threadId} />}
      {!isOpen && summary?.trim() && (
        <div className={details['result']}>
          <h4>{t('group.taskResult')}</h4>
          <Markdown text={summary} />
        </div>
      )}
      {work?.checkpoint && atWork.length === 0 && <RunReceipt runId={work.checkpoint.runId} changes={<TurnCard runId={work.checkpoint.runId} />} />}
      <div className={details['result']}>
        <h4>{brief ? t('group.taskStepOf', { index: brief.step.index, total: brief.total }) : t('group.taskInstructions')}</h4>
        {brief?.skill ? <p>{t('group.brief.skill', { name: brief.skill })}</p> : <Markdown text={brief?.task ?? instructions} />}
      </div>
      <TaskBrief task={task} brief={brief} members={members} />
      {(sourceId || resultId) && (
        <div className={styles['links']}>
          {sourceId && <Button variant="ghost" onClick={() => show(sourceId, source?.conversationId)}>{t('group.taskSource')}</Button>}
          {resultId && <Button variant="ghost" onClick={() => show(resultId)}>{t('group.taskLocateResult')}</Button>}
        </div>
      )}
      {isOpen && bot && bot.kind !== 'agent' && catalog.models.length > 0 && (
        <ModelOverrideControl
          kind="task"
          models={catalog.models}
          override={task.modelOverride}
          disabled={!peer}
          save={async (override) => {
            // Awaited first, so that the new reading contains the saved override; if the call
            // fails, `again` is skipped and the rejection goes to the control.
            await requirePeer(peer).call('groups.taskModel.set', { taskId, override })
            again()
          }}
        />
      )}
      {isOpen && <TaskSupplement task={task} name={name} />}
      <MemberSubtasks tasks={work?.items ?? []} />
      <TaskHistory
        version={`${status} ${activity?.state} ${finishedAt}`}
        read={(page, options) => requirePeer(peer).call('groups.tasks.history', { groupId, taskId, ...page }, options)}
      />
      {closing && <CloseTaskDialog task={task} name={name} status={closing} close={() => setClosing(undefined)} again={again} />}
    </section>
  )
}
