import { createContext, use } from 'react'

/** Shows the tasks of a group beside its conversation, or the one that belongs to a thread. */
export type OpenTasks = (threadId?: string) => void

/** What messages, plans and tasks can do in the conversation that they belong to; elsewhere they only decide. */
export interface GroupLink {
  /** Tells the coordinator what is to be another way; false when it was not sent. */
  sendChanges?: ((text: string) => Promise<boolean>) | undefined
  /** Adds a text to what is written. */
  fill?: ((text: string) => void) | undefined
  openTasks?: OpenTasks | undefined
}

export const GroupLinkContext = createContext<GroupLink>({})
export const useGroupLink = (): GroupLink => use(GroupLinkContext)
