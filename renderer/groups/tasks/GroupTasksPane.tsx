/*
 * Shows either one task, when a thread id is given, or the group's plan with its lists of open and
 * ended tasks. Choosing a row calls `open` with the thread of that task, and the back button calls
 * it with nothing, so the choice between the two views lies with the owner of `threadId`. The list
 * view keeps its own paging and folding, and learns from the current plan's component which plan
 * to leave out of the history.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import { Toggle } from '../../evidence/Toggle.tsx'
import pane from '../../execution/TasksPane.module.css'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'
import { CurrentPlan } from '../plans/CurrentPlan.tsx'
import { PlanHistory } from '../plans/PlanHistory.tsx'
import styles from './GroupTasks.module.css'
import { GroupUsage } from './GroupUsage.tsx'
import type { OpenTasks } from '../link.ts'
import { TaskOfThread } from './TaskOfThread.tsx'
import { taskState } from './taskState.ts'
import { useGroupTasks } from './useGroupTasks.ts'

/**
 * The number of tasks asked for at first, and what each press on the button for older ones adds.
 */
const PAGE = 50

export interface GroupTasksPaneProps {
  group: Group
  members: readonly Bot[]
  /** The thread whose task is shown by itself. */
  threadId: string | undefined
  /**
   * Called with a thread id to show its task, and without one to return to the lists.
   */
  open: OpenTasks
}

/** Beside a group's conversation: its plan, and what its members work on. */
export function GroupTasksPane({ group, members, threadId, open }: GroupTasksPaneProps) {
  const t = useT()
  // The key remounts the lists for another conversation, so that paging, folding and the reported
  // plan start afresh and don't carry over from the previous group.
  if (threadId === undefined) return <Overview key={group.conversationId} group={group} members={members} open={open} />
  return (
    <div className={pane['pane']}>
      <Button variant="ghost" autoFocus className={pane['back']} onClick={() => open()}>
        <Icon name="back" size={16} />
        {t('agentWork.backToTasks')}
      </Button>
      <TaskOfThread key={threadId} group={group} members={members} threadId={threadId} />
    </div>
  )
}

function Overview({ group, members, open }: Omit<GroupTasksPaneProps, 'threadId'>) {
  const t = useT()
  // One limit serves both lists: a press raises it from 50 to 100 for the open tasks and, while
  // they are shown, for the ended ones as well.
  const [wanted, setWanted] = useState(PAGE)
  const [showsEnded, setShowsEnded] = useState(false)
  // Has three states: undefined until CurrentPlan reports, null for no plan, and otherwise the
  // plan to leave out of the history. The notice that there is nothing waits for null, so it
  // doesn't flash up before the plan is known.
  const [currentPlan, setCurrentPlan] = useState<string | null>()
  // Asks for no ended tasks while their list is folded; the heading of that list needs only
  // `closedCount`.
  const { data, failed, again } = useGroupTasks(group, wanted, showsEnded ? wanted : 0)
  const row = (task: GroupTask) => <TaskRow key={task.id} task={task} group={group} members={members} open={open} />
  // Goes by the counts and not by the lists, because `closed` isn't asked for while folded. A
  // group with ended tasks only would otherwise look as if it had none.
  const hasNone = data !== undefined && data.openCount + data.closedCount === 0
  // With 50 of 70 open tasks loaded this is true. Ended tasks that aren't loaded count only while
  // their list is unfolded.
  const hasMore = data !== undefined && (data.open.length < data.openCount || (showsEnded && data.closed.length < data.closedCount))
  return (
    <div className={pane['pane']}>
      {failed && <p role="alert" className={pane['error']}>{t('group.tasksFailed')} <Button variant="ghost" onClick={again}>{t('common.retry')}</Button></p>}
      <CurrentPlan group={group} onCurrent={setCurrentPlan} />
      {!data && !failed && <p role="status" className={pane['loading']}>{t('common.loading')}</p>}
      {hasNone && currentPlan === null && (
        <div role="status" className={styles['none']}>
          <IconTile icon="plan" tone="amber" size="lg" />
          <strong>{t('group.noTasks')}</strong>
          <p>{t('group.noTasksHint')}</p>
        </div>
      )}
      {data && !hasNone && (
        <section aria-label={t('group.tasks')}>
          <h3>{t('group.tasks')}</h3>
          {data.openCount === 0 && <p className={pane['note']}>{t('group.noOpenTasks')}</p>}
          <ul>{data.open.map(row)}</ul>
          {data.closedCount > 0 && (
            <div className={styles['ended']}>
              <Toggle isOpen={showsEnded} onToggle={() => setShowsEnded(!showsEnded)}>{t('group.completedTasks')} · {data.closedCount}</Toggle>
            </div>
          )}
          {showsEnded && <ul>{data.closed.map(row)}</ul>}
          {hasMore && <Button variant="ghost" onClick={() => setWanted(wanted + PAGE)}>{t('execution.older')}</Button>}
        </section>
      )}
      {currentPlan && <PlanHistory group={group} except={currentPlan} />}
      {data && !hasNone && <GroupUsage group={group} />}
    </div>
  )
}

/**
 * The row carries no state of its own; a press hands the task's thread to `open`, by which the
 * pane finds the task again.
 */
function TaskRow({ task, group, members, open }: { task: GroupTask } & Pick<GroupTasksPaneProps, 'group' | 'members' | 'open'>) {
  const t = useT()
  const { title, assigneeBotId, threadConversationId } = task
  // An assignee who isn't among the members leaves this undefined, and the row shows the general
  // word for a member.
  const bot = members.find(({ id }) => id === assigneeBotId)
  const { dot, text } = taskState(task, group, members, t)
  return (
    <li>
      <button type="button" className={pane['task']} onClick={() => open(threadConversationId)}>
        <BotAvatar bot={bot} unknown size={28} label="" />
        <span className={styles['what']}>
          <span title={title}>{title}</span>
          <span>{text} · {bot?.name ?? t('group.member')}</span>
        </span>
        <StatusDot state={dot} />
        <Icon name="chevronRight" size={14} />
      </button>
    </li>
  )
}
