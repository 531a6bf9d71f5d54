import { useEffect, useMemo, useState } from 'react'

import { hostPlatform } from '../base/hostPlatform.ts'

export type SidePaneTab = 'tasks' | 'changes' | 'browser' | 'preview'

interface SidePaneState {
  open: boolean
  tab: SidePaneTab
  /** It takes a wider share of the screen. */
  wide: boolean
  /** The browser fills the screen. */
  full: boolean
}

/** The pane beside a conversation: what it shows, and what changes that. */
export interface SidePaneHandle extends SidePaneState {
  show: (tab: SidePaneTab) => void
  /** Closes the pane where it shows that tab. */
  toggle: (tab: SidePaneTab) => void
  close: () => void
  toggleWide: () => void
  toggleFull: () => void
}

const closed: SidePaneState = { open: false, tab: 'changes', wide: false, full: false }

const showing = (state: SidePaneState, tab: SidePaneTab): SidePaneState => ({ ...state, open: true, tab, full: state.full && tab === 'browser' })

/** `active`: the screen that it belongs to is shown. */
export function useSidePane(active: boolean): SidePaneHandle {
  const [state, setState] = useState(closed)
  const operations = useMemo(
    () => ({
      show: (tab: SidePaneTab) => setState((now) => showing(now, tab)),
      toggle: (tab: SidePaneTab) =>
        setState((now) => (now.open && now.tab === tab ? { ...now, open: false, full: false } : showing(now, tab))),
      close: () => setState((now) => ({ ...now, open: false, full: false })),
      toggleWide: () => setState((now) => ({ ...now, wide: !now.wide })),
      toggleFull: () => setState((now) => ({ ...now, open: true, tab: 'browser' as const, full: !now.full })),
    }),
    [],
  )

  const takesKeys = active && state.open && !state.full
  useEffect(() => {
    if (!takesKeys) return
    const pressKey = (event: KeyboardEvent): void => {
      const command = hostPlatform() === 'darwin' ? event.metaKey : event.ctrlKey
      if (!command || !event.shiftKey || event.altKey || event.code !== 'KeyE') return
      event.preventDefault()
      operations.toggleWide()
    }
    window.addEventListener('keydown', pressKey)
    return () => window.removeEventListener('keydown', pressKey)
  }, [takesKeys, operations])

  return useMemo(() => ({ ...state, ...operations }), [state, operations])
}
