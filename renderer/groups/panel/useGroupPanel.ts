import { useCallback, useMemo, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../../base/navigation.ts'

export interface GroupPanelHandle {
  isOpen: boolean
  /** The member whose own panel stands in its place. */
  member: Bot | undefined
  toggle: () => void
  close: () => void
}

/** The panel about the group, which a link can ask for as well. */
export function useGroupPanel(members: readonly Bot[]): GroupPanelHandle {
  const { view, botPanel, closeBotPanel } = useNavigation()
  const [isOpen, setOpen] = useState(false)
  const [answered, setAnswered] = useState<typeof view>()
  if (view.name === 'chat' && view.groupPanel !== undefined && answered !== view) {
    setAnswered(view)
    setOpen(true)
  }
  const member = members.find(({ id }) => id === botPanel?.botId)
  const close = useCallback(() => {
    setOpen(false)
    closeBotPanel()
  }, [closeBotPanel])
  return useMemo(() => ({ isOpen: isOpen || member !== undefined, member, close, toggle: () => (isOpen || member ? close() : setOpen(true)) }), [isOpen, member, close])
}
