/*
 * Looks up the task whose member works in one thread and hands it to the detail view. While
 * nothing is known it shows a loading line; a failed reading or a thread without a task gives an
 * alert with a retry button.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import pane from '../../execution/TasksPane.module.css'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { GroupTaskDetails } from './GroupTaskDetails.tsx'
import { useThreadTask } from './useGroupTasks.ts'

/** The task that a thread belongs to. */
export function TaskOfThread({ group, members, threadId }: { group: Group; members: readonly Bot[]; threadId: string }) {
  const t = useT()
  const { data, failed, again } = useThreadTask(group.id, threadId)
  if (data) return <GroupTaskDetails group={group} members={members} task={data} again={again} />
  // `undefined` is no answer yet, while `null` is the answer that there is no task and goes on to
  // the alert.
  if (data === undefined && !failed) return <p role="status" className={pane['loading']}>{t('common.loading')}</p>
  return (
    <p role="alert" className={pane['error']}>
      {t(failed ? 'group.tasksFailed' : 'group.deleted')} <Button variant="ghost" onClick={again}>{t('common.retry')}</Button>
    </p>
  )
}
