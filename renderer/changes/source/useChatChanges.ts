import { useCallback, useState } from 'react'

import type { SidePaneHandle } from '../../sidePane/useSidePane.ts'
import type { ChangesRequest } from './link.ts'

/** Each request counts, also one for what is shown already. */
export type NumberedRequest = ChangesRequest & { number: number }

/** Connects a conversation with its changes: what was asked for last, and how messages ask. */
export function useChatChanges({ show }: Pick<SidePaneHandle, 'show'>) {
  const [request, setRequest] = useState<NumberedRequest>()
  const open = useCallback((wanted: ChangesRequest): void => {
    setRequest((last) => ({ ...wanted, number: (last?.number ?? 0) + 1 }))
    show('changes')
  }, [show])
  return { request, open }
}
