import { createContext, useContext } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { SidebarEntry, SidebarGroup, SidebarKey } from '#contract/sidebar/sidebar.ts'

import type { ConversationSummary } from './summaries.ts'

/** What the whole window knows of its Bots and conversations. */
export interface Workspace {
  /** Nothing has been read yet. */
  loading: boolean
  /** The latest reading failed; what was there before stays. */
  error: boolean
  bots: readonly Bot[]
  groups: readonly Group[]
  /** The conversations, in the order in which the sidebar shows them. */
  entries: readonly SidebarEntry[]
  /** The sidebar's sections. */
  sections: readonly SidebarGroup[]
  summaries: ReadonlyMap<SidebarKey, ConversationSummary>
  inboxCount: number
  /** Reads all of it again. */
  refresh: () => void
}

export const emptyWorkspace: Workspace = {
  loading: true,
  error: false,
  bots: [],
  groups: [],
  entries: [],
  sections: [],
  summaries: new Map(),
  inboxCount: 0,
  refresh: () => {},
}

export const WorkspaceContext = createContext<Workspace | undefined>(undefined)

export function useWorkspace(): Workspace {
  const workspace = useContext(WorkspaceContext)
  if (!workspace) throw new Error('WorkspaceProvider is required')
  return workspace
}
