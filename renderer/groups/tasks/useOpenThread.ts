/*
 * Holds the thread whose task is shown and opens the side pane for it, either through `open` or
 * because the chat view carries a `threadId`.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react'

import { useNavigation } from '../../base/navigation.ts'
import type { SidePaneHandle } from '../../sidePane/useSidePane.ts'
import type { OpenTasks } from '../link.ts'

/** Which task is shown beside a group's conversation; a link can lead to one as well. */
export function useOpenThread({ show }: Pick<SidePaneHandle, 'show'>): { threadId: string | undefined; open: OpenTasks } {
  const { view } = useNavigation()
  const [threadId, setThreadId] = useState<string>()
  const open = useCallback<OpenTasks>(
    (next) => {
      setThreadId(next)
      show('tasks')
    },
    [show],
  )
  const linked = view.name === 'chat' ? view.threadId : undefined
  const [answered, setAnswered] = useState<typeof view>()
  // Compared by object: the same view is answered once, so that a later `open` stays, while a new
  // view to the same thread counts again. Setting state while rendering avoids a frame with the
  // old thread.
  if (linked !== undefined && answered !== view) {
    setAnswered(view)
    setThreadId(linked)
  }
  const showPane = useEffectEvent(() => show('tasks'))
  useEffect(() => {
    if (linked !== undefined) showPane()
  }, [linked, view])
  return { threadId, open }
}
