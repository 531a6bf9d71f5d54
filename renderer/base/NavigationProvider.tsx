import { type ReactNode, useMemo, useState } from 'react'

import { NavigationContext } from './navigation.ts'
import { createNavigationOperations, type State } from './navigationOperations.ts'
import { useStartupDisplay } from './startup/display.ts'

/** Knows what the window shows; at first the conversation that it showed last. */
export function NavigationProvider({ children }: { children: ReactNode }) {
  const { botId, groupId, topicId } = useStartupDisplay()?.snapshot?.conversation ?? {}
  // In a group the current topic is shown, whichever that is by now.
  const [state, setState] = useState<State>({ view: { name: 'chat', ...(groupId === undefined ? { botId, topicId } : { groupId }) }, revisions: {}, returns: {} })
  const operations = useMemo(() => createNavigationOperations(setState), [])
  const value = useMemo(() => ({ ...state, ...operations }), [state, operations])
  return <NavigationContext value={value}>{children}</NavigationContext>
}
