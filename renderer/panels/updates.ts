import { createContext, useContext } from 'react'

import type { AppUpdateResult } from '#contract/app/release.ts'
import type { DesktopUpdateAction, DesktopUpdateState } from '#contract/desktop/updates.ts'

export interface UpdatesContextValue {
  /** What the application's own updater says; nothing until it has spoken. */
  state: DesktopUpdateState | undefined
  /** The updater did not take the last action. */
  bridgeFailed: boolean
  /** Asking the brain for new versions, where there is no updater. */
  fallback: { busy: boolean; failed: boolean; result?: AppUpdateResult | undefined }
  /** Whether the brain is asked in place of the updater. */
  isFallback: boolean
  run: (action: DesktopUpdateAction['action']) => Promise<void>
  check: () => Promise<void>
  openDownload: () => Promise<void>
  /** Keeps the notice in the corner away until the returned function is called. */
  holdNotice: () => () => void
  noticeHeld: boolean
}

export const UpdatesContext = createContext<UpdatesContextValue | undefined>(undefined)

export function useUpdates(): UpdatesContextValue {
  const updates = useContext(UpdatesContext)
  if (!updates) throw new Error('UpdatesProvider missing')
  return updates
}
