import { type ReactNode, useEffect, useState } from 'react'

import type { SidebarKey } from '#contract/sidebar/sidebar.ts'

import { type BrainPeer, isDisconnected, useRpc } from './rpc.ts'
import { type ConversationSummary, readSummaries } from './summaries.ts'
import { emptyWorkspace, type Workspace, WorkspaceContext } from './workspace.ts'

const QUIET_MS = 250

/** Reads what the window knows of Bots and conversations, and again whatever of it changes. */
export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const { peer } = useRpc()
  const [attempt, setAttempt] = useState(0)
  const [workspace, setWorkspace] = useState<Workspace>(() => ({ ...emptyWorkspace, refresh: () => setAttempt((count) => count + 1) }))
  // While the brain is away, what it said last stays on the screen.
  useEffect(() => peer && followWorkspace(peer, (change) => setWorkspace((current) => ({ ...current, ...change }))), [peer, attempt])
  return <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
}

function followWorkspace(peer: BrainPeer, publish: (change: Partial<Workspace>) => void): () => void {
  let summaries: ReadonlyMap<SidebarKey, ConversationSummary> = new Map()
  let changed = new Set<string>()
  let timer: number | undefined
  let reading = Promise.resolve()
  let readAt = 0
  let over = false

  async function read(): Promise<void> {
    const again = changed
    changed = new Set()
    readAt = performance.now()
    try {
      const [bots, { entries, groups: sections }] = await Promise.all([
        peer.call('bots.list', { limit: 200 }),
        peer.call('sidebar.list', { limit: 50 }),
      ])
      const keys = entries.map(({ conversationKey }) => conversationKey)
      const news = await readSummaries(peer, keys.filter((key) => again.has(key) || !summaries.has(key)))
      summaries = new Map([...summaries, ...news])
      if (!over) publish({ bots, entries, sections, summaries, loading: false, error: false })
    } catch (error) {
      for (const key of again) changed.add(key)
      if (!over && !isDisconnected(error)) publish({ loading: false, error: true })
    }
  }

  /** Events come in bursts: the first is followed at once, and one more reading serves all others. */
  function change(key?: string): void {
    if (key !== undefined) changed.add(key)
    timer ??= window.setTimeout(() => {
      timer = undefined
      reading = reading.then(read)
    }, readAt + QUIET_MS - performance.now())
  }

  const subscriptions = [
    peer.on('bots.changed', () => change()),
    peer.on('sidebar.changed', ({ conversationKey }) => change(conversationKey)),
    peer.on('chat.message', ({ botId, groupId }) => change(groupId === undefined ? `dm:${botId}` : `group:${groupId}`)),
  ]
  reading = read()
  return () => {
    over = true
    clearTimeout(timer)
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}
