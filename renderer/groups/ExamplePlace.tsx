/*
 * Wraps its children in the contexts a part of the window reads: a connection, a workspace,
 * navigation and composer drafts. The workspace holds just the given group and members, and the
 * connection leads to a peer the caller can script through `prepare`.
 */
import { type ReactNode, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import { Events } from '#contract/events.ts'
import type { Group } from '#contract/groups/group.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { type BrainPeer, RpcContext } from '../base/rpc.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { ComposerDraftProvider } from '../common/ComposerDraftProvider.tsx'
import { connectedPeers } from '../common/testPeers.ts'

export interface ExamplePlaceProps {
  group: Group
  members: readonly Bot[]
  /** Plays the brain. */
  prepare?: (brain: BrainPeer) => void
  children: ReactNode
}

/** A part of the window that knows one group, for tests and the gallery. */
export function ExamplePlace({ group, members, prepare, children }: ExamplePlaceProps) {
  // The initializer runs on mount, so the children keep one connection across renders. `prepare`
  // is called before any child renders, which lets its handlers be in place for their first calls;
  // a different `prepare` passed later is ignored.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    prepare?.(brain)
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  // The snapshot is built once and `subscribe` never notifies, so later changes to `group` or
  // `members` do not reach the children.
  const [source] = useState(() => {
    const workspace = { ...emptyWorkspace, loading: false, bots: members, groups: [group] }
    return { getSnapshot: () => workspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }
  })
  return (
    <RpcContext value={rpc}>
      <WorkspaceContext value={source}>
        <NavigationProvider><ComposerDraftProvider>{children}</ComposerDraftProvider></NavigationProvider>
      </WorkspaceContext>
    </RpcContext>
  )
}
