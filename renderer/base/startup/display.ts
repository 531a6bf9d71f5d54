import { createContext, useContext } from 'react'

import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'

import type { StartupDisplay } from './startupDisplay.ts'

export type SnapshotConversation = NonNullable<StartupSnapshot['conversation']>

export type StartupCover = 'waiting' | 'connected' | 'over'

/** What the page began with, until the person clears the picture in it, and what it leaves to the next start. */
export interface StartupDisplayValue extends StartupDisplay {
  /** The messages of the visible conversation have come, or will not. */
  historySettled: boolean
  /** The visible conversation, for the next start. */
  conversation?: SnapshotConversation | undefined
  /** The person wants nothing kept: this page takes no further picture. */
  cleared: boolean
  /** How the application comes along behind the start-up screen. */
  cover: StartupCover
  setCover: (cover: StartupCover) => void
  setHistorySettled: (settled: boolean) => void
  setConversation: (conversation: SnapshotConversation) => void
  clear: () => Promise<void>
}

export const StartupDisplayContext = createContext<StartupDisplayValue | undefined>(undefined)

/** Missing where the page is opened without a start, so everybody does without. */
export const useStartupDisplay = (): StartupDisplayValue | undefined => useContext(StartupDisplayContext)
