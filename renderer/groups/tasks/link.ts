import { createContext, use } from 'react'

/** Shows the tasks of a group beside its conversation, or the one that belongs to a thread. */
export type OpenTasks = (threadId?: string) => void

export const TasksLinkContext = createContext<OpenTasks | undefined>(undefined)
export const useTasksLink = (): OpenTasks | undefined => use(TasksLinkContext)
