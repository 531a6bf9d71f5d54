/*
 * Maps each task status to the state of its dot; stopping and interrupted tasks both show as
 * waiting.
 */
import type { TaskStatus } from '#contract/execution/task.ts'

import type { StatusDotProps } from '../../kit/StatusDot.tsx'

export const taskDot: Readonly<Record<TaskStatus, StatusDotProps['state']>> = {
  queued: 'queued',
  running: 'running',
  stopping: 'waiting',
  done: 'done',
  error: 'failed',
  aborted: 'stopped',
  interrupted: 'waiting',
}
