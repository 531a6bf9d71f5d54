import { useCallback, useEffect, useEffectEvent, useState } from 'react'

import { useNavigation } from '../../base/navigation.ts'
import type { SidePaneHandle } from '../../sidePane/useSidePane.ts'
import type { OpenTasks } from './link.ts'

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
  const follow = useEffectEvent(() => {
    if (view.name === 'chat' && view.threadId !== undefined) open(view.threadId)
  })
  useEffect(() => {
    follow()
  }, [view])
  return { threadId, open }
}
