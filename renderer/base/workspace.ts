import { createContext, useContext } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { SidebarEntry, SidebarGroup, SidebarKey } from '#contract/sidebar/sidebar.ts'

import type { Work } from './liveWork.ts'
import { type Readable, useStore } from './stores/store.ts'
import type { ConversationSummary } from './summaries.ts'

/** What the whole window knows of its Bots and conversations. */
export interface Workspace extends Work {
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
  /** There are further conversations to read. */
  hasMore: boolean
  archivedCount: number
  summaries: ReadonlyMap<SidebarKey, ConversationSummary>
  inboxCount: number
}

export const emptyWorkspace: Workspace = {
  loading: true,
  error: false,
  bots: [],
  groups: [],
  entries: [],
  sections: [],
  hasMore: false,
  archivedCount: 0,
  summaries: new Map(),
  runs: new Map(),
  requests: new Map(),
  inboxCount: 0,
}

export interface WorkspaceSource extends Readable<Workspace> {
  /** Reads the lists again, and what changed in the conversations; resolves when that is done, however it went. */
  refresh: () => Promise<void>
  /** Reads the next conversations, too. */
  more: () => Promise<void>
}

export const WorkspaceContext = createContext<WorkspaceSource | undefined>(undefined)

export function useWorkspaceSource(): WorkspaceSource {
  const source = useContext(WorkspaceContext)
  if (!source) throw new Error('WorkspaceProvider is required')
  return source
}

/** A part of it; the component is drawn again only when that part changes. */
export const useWorkspace = <Part>(select: (workspace: Workspace) => Part): Part => useStore(useWorkspaceSource(), select)
