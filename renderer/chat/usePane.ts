import { useMemo } from 'react'

import { useNavigation } from '../base/navigation.ts'
import { type SidePaneHandle, useSidePane } from '../sidePane/useSidePane.ts'

/** The pane beside a Bot's conversation, which shares its place with the panel about the Bot: the last one asked for is seen. */
export function usePane(botId: string): SidePaneHandle {
  const { botPanel, closeBotPanel } = useNavigation()
  return useCoveredPane(botPanel?.botId === botId, closeBotPanel)
}

/** A pane whose place something else may take, which `uncover` closes. The same function until that changes. */
export function useCoveredPane(isCovered: boolean, uncover: () => void): SidePaneHandle {
  const pane = useSidePane(true)
  return useMemo((): SidePaneHandle => {
    if (!isCovered) return pane
    const show: SidePaneHandle['show'] = (tab) => {
      uncover()
      pane.show(tab)
    }
    return { ...pane, open: false, show, toggle: show }
  }, [pane, isCovered, uncover])
}
