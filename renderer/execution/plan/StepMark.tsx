/*
 * Draws a step's status as a small mark, with an icon for some statuses and an accessible name
 * unless the caller turns it off.
 */
import type { TodoItem } from '#contract/execution/todo.ts'

import { Icon, type IconName } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './StepMark.module.css'

/**
 * Pending and in_progress have no icon; data-status alone tells them apart.
 */
const marks: Partial<Record<TodoItem['status'], IconName>> = { done: 'check', cancelled: 'close' }

/** How far a step is, at a glance. */
export function StepMark({ status, isNamed = true }: { status: TodoItem['status']; isNamed?: boolean }) {
  const t = useT()
  const mark = marks[status]
  return (
    <span {...(isNamed && { role: 'img', 'aria-label': t(`execution.${status}`) })} data-status={status} className={styles['mark']}>
      {mark && <Icon name={mark} size={12} strokeWidth={2.6} />}
    </span>
  )
}
