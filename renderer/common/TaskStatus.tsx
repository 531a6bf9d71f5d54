/*
 * Shows a task's error as an alert and its success as a status; both, one or neither may appear.
 */
import styles from './TaskStatus.module.css'
import type { Task } from './useTask.ts'

export function TaskStatus({ task: { error, success } }: { task: Pick<Task, 'error' | 'success'> }) {
  return (
    <>
      {error && <p role="alert" className={styles['error']}>{error}</p>}
      {success && <p role="status" className={styles['success']}>{success}</p>}
    </>
  )
}
