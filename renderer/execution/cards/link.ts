import { createContext } from 'react'

import type { TopicExecution } from '../topicExecution.ts'

export interface ExecutionLink {
  readonly execution: TopicExecution
  /** Shows the plan and the subtasks whole, or one of them. */
  readonly open: (taskId?: string) => void
}

/** What the Bot of a conversation does there, for its messages. */
export const ExecutionLinkContext = createContext<ExecutionLink | undefined>(undefined)
