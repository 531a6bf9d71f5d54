import { type ReactNode, useEffect, useState } from 'react'

import { useRpc } from './rpc.ts'
import { WorkspaceContext } from './workspace.ts'
import { WorkspaceStore } from './workspaceStore.ts'

export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const { peer } = useRpc()
  const [store] = useState(() => new WorkspaceStore())
  // While the brain is away, what it said last stays on the screen.
  useEffect(() => peer && store.follow(peer), [peer, store])
  return <WorkspaceContext value={store}>{children}</WorkspaceContext>
}
