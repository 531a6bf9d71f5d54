import { useEffect } from 'react'

import type { SidebarEntry } from '#contract/sidebar/sidebar.ts'

import { useRpc } from '../base/rpc.ts'

/** What comes into the conversation on the screen counts as read as soon as the window is looked at. */
export function useReadWhileShown(entry: SidebarEntry | undefined): void {
  const { peer } = useRpc()
  const conversationKey = entry?.unread ? entry.conversationKey : undefined
  useEffect(() => {
    if (!peer || conversationKey === undefined) return
    const read = (): void => {
      if (document.visibilityState === 'visible') peer.call('sidebar.read', { conversationKey }).catch(() => {})
    }
    read()
    document.addEventListener('visibilitychange', read)
    return () => document.removeEventListener('visibilitychange', read)
  }, [peer, conversationKey])
}
