/*
 * Lists the subtasks of a member's run as rows that unfold their details in place. The rows come
 * from the caller, and the component itself keeps only which one is open.
 */
import { useState } from 'react'

import type { TaskSummary } from '#contract/execution/task.ts'

import pane from '../../execution/TasksPane.module.css'
import { TaskDetails } from '../../execution/tasks/TaskDetails.tsx'
import { taskDot } from '../../execution/tasks/taskDot.ts'
import { Icon } from '../../kit/Icon.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'

/** What a member gave to runs of its own, each of which opens where it stands. */
export function MemberSubtasks({ tasks }: { tasks: readonly TaskSummary[] }) {
  const t = useT()
  // A single id, so unfolding one row folds the one before it. As it is an id and not a position,
  // the same subtask stays open when the list is reordered.
  const [openId, setOpenId] = useState<string>()
  // Comes after the hooks, which have to run on each render, and spares an empty heading.
  if (tasks.length === 0) return null
  return (
    <div>
      <h4>{t('execution.children')}</h4>
      <ul>
        {tasks.map((task) => {
          // Details are mounted only for the open row, so folding it drops whatever state they
          // hold.
          const isOpen = task.id === openId
          return (
            <li key={task.id}>
              <button type="button" aria-expanded={isOpen} className={pane['task']} onClick={() => setOpenId(isOpen ? undefined : task.id)}>
                <StatusDot state={taskDot[task.status]} />
                <span className={pane['title']}>{task.title}</span>
                <span className={pane['status']}>{t(`execution.task.${task.status}`)}</span>
                <Icon name={isOpen ? 'chevron' : 'chevronRight'} size={14} />
              </button>
              {isOpen && <TaskDetails task={task} />}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
