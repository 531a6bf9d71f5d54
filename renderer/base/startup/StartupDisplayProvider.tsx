/*
 * Shares what the page was started with, along with how far the start has come, with the
 * components below it. They report progress through the setters in the context value, which is
 * rebuilt only when one of its parts changes.
 */
import { type ReactNode, useMemo, useState } from 'react'

import { type SnapshotConversation, type StartupCover, StartupDisplayContext, type StartupDisplayValue } from './display.ts'
import type { StartupDisplay } from './startupDisplay.ts'

export function StartupDisplayProvider({ display, children }: { display: StartupDisplay; children: ReactNode }) {
  const [cover, setCover] = useState<StartupCover>('waiting')
  const [historySettled, setHistorySettled] = useState(false)
  const [conversation, setConversation] = useState<SnapshotConversation>()
  const [cleared, setCleared] = useState(false)
  const value = useMemo(
    (): StartupDisplayValue => ({
      ...display,
      conversation,
      ...(cleared && { snapshot: undefined, conversation: undefined }),
      cover,
      historySettled,
      cleared,
      setCover,
      setHistorySettled,
      setConversation,
      // Hides the snapshot and conversation before the bridge is asked, so they stay hidden on
      // this page even if the promise rejects.
      async clear() {
        setCleared(true)
        if (!window.veskbotStartup) throw new Error('startup_cache_unavailable')
        await window.veskbotStartup.clear()
      },
    }),
    [display, cover, historySettled, conversation, cleared],
  )
  return <StartupDisplayContext value={value}>{children}</StartupDisplayContext>
}
