import { useCallback, useEffect, useMemo, useState } from 'react'

import type { AutoCheckSettings } from '#contract/execution/autoCheck.ts'
import type { FolderChecks } from '#contract/execution/autoCheckMethods.ts'

import type { BrainPeer } from '../base/rpc.ts'

interface Known {
  /** Null until it is read, and when it can't be. */
  readonly settings: AutoCheckSettings | null
  readonly folder: FolderChecks | null
}

export interface AutoCheck extends Known {
  set: (change: { enabled?: boolean; rounds?: number }) => Promise<void>
  setCommands: (commands: string[] | null) => Promise<void>
}

const nothing: Known = { settings: null, folder: null }

/** Whether a Bot's changes are checked, and by which commands in the folder of one of its conversations. Without a peer it rests. */
export function useAutoCheck(peer: BrainPeer | undefined, botId: string, conversationId?: string): AutoCheck {
  const topic = useMemo(() => ({ peer, botId, conversationId }), [peer, botId, conversationId])
  const [state, setState] = useState({ topic, known: nothing })
  /** What comes after the conversation was left is dropped. */
  const put = useCallback(
    (news: Partial<Known>) => setState((current) => ({ topic, known: { ...(current.topic === topic ? current.known : nothing), ...news } })),
    [topic],
  )

  useEffect(() => {
    if (!peer) return
    const reading = new AbortController()
    const { signal } = reading
    const take = (news: Partial<Known>): void => {
      if (!signal.aborted) put(news)
    }
    const readSettings = (): void => void peer.call('autoCheck.get', { botId }, { signal }).then((settings) => take({ settings }), () => take({ settings: null }))
    const readFolder = (): void => {
      if (conversationId) peer.call('autoCheck.folder.get', { botId, conversationId }, { signal }).then((folder) => take({ folder }), () => take({ folder: null }))
    }
    readSettings()
    readFolder()
    const unsubscribe = peer.on('autoCheck.changed', ({ reason, botId: changed }) => {
      // A folder's commands are the same for all who work in it.
      if (reason === 'folder') readFolder()
      else if (changed === botId) readSettings()
    })
    return () => {
      reading.abort()
      unsubscribe()
    }
  }, [peer, botId, conversationId, put])

  const set = useCallback<AutoCheck['set']>(async (change) => {
    if (peer) put({ settings: await peer.call('autoCheck.set', { botId, ...change }) })
  }, [peer, botId, put])
  const setCommands = useCallback<AutoCheck['setCommands']>(async (commands) => {
    if (peer && conversationId) put({ folder: await peer.call('autoCheck.folder.set', { botId, conversationId, commands }) })
  }, [peer, botId, conversationId, put])
  return { ...(state.topic === topic ? state.known : nothing), set, setCommands }
}
