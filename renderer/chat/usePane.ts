import { useMemo } from 'react'

import { useNavigation } from '../base/navigation.ts'
import { type SidePaneHandle, useSidePane } from '../sidePane/useSidePane.ts'

/** The pane beside a Bot's conversation, which shares its place with the panel about the Bot: the last one asked for is seen. */
export function usePane(botId: string): SidePaneHandle {
  const { botPanel, closeBotPanel } = useNavigation()
  const pane = useSidePane(true)
  const isCovered = botPanel?.botId === botId
  return useMemo((): SidePaneHandle => {
    if (!isCovered) return pane
    const show: SidePaneHandle['show'] = (tab) => {
      closeBotPanel()
      pane.show(tab)
    }
    return { ...pane, open: false, show, toggle: show }
  }, [pane, isCovered, closeBotPanel])
}
