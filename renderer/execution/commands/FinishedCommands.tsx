/*
 * Looks up the ended commands that a message names and shows each as a foldable card, in the
 * message's order. Until every distinct id is found, the children stay below as a fallback, and a
 * failed request leaves them there.
 */
import { type ReactNode, useEffect, useState } from 'react'

import type { BackgroundCommand } from '#contract/execution/backgroundCommand.ts'

import { useRpc } from '../../base/rpc.ts'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { useT } from '../../kit/texts.ts'
import { CommandCard } from './CommandCard.tsx'

const LIMIT_MS = 20_000

export interface FinishedCommandsProps {
  botId: string
  conversationId: string
  ids: readonly string[]
  /** As long as they aren't all known. */
  children: ReactNode
}

/** The commands that a message says have ended, each with how it ended and what it wrote. */
export function FinishedCommands({ botId, conversationId, ids, children }: FinishedCommandsProps) {
  const t = useT()
  const { peer } = useRpc()
  const [found, setFound] = useState<readonly BackgroundCommand[]>([])
  // A string compares by value, so a new array with the same ids doesn't start another request.
  // The ids a, b, a become "a,b", which is split again below; an id must therefore contain no
  // comma.
  const wanted = [...new Set(ids)].join()
  useEffect(() => {
    if (!peer || wanted === '') return
    const request = new AbortController()
    const { signal } = request
    const order = wanted.split(',')
    // Walks the wanted ids and not the answer, which keeps their order and skips those not found.
    // The request names just the Bot, so the conversation is compared here.
    void peer.call('backgroundCommands.page', { state: 'ended', botId, ids: order, limit: order.length }, { signal, timeoutMs: LIMIT_MS }).then(
      (commands) => !signal.aborted && setFound(order.flatMap((id) => commands.find((command) => command.id === id && command.conversationId === conversationId) ?? [])),
      // The message itself tells enough.
      () => {},
    )
    return () => request.abort()
  }, [peer, botId, conversationId, wanted])
  // With three distinct ids and two found, both cards and the children are shown. Continuing a
  // command replaces its entry by id.
  return (
    <>
      {found.map((command) => (
        <Disclosure key={command.id} title={<span>{t('background.finished')} · <code>{command.command}</code>{command.exitCode !== null && ` · ${t('background.exitCode', { code: command.exitCode })}`}</span>}>
          <ul><CommandCard command={command} onChange={(changed) => setFound((now) => now.map((one) => (one.id === changed.id ? changed : one)))} /></ul>
        </Disclosure>
      ))}
      {found.length < new Set(ids).size && children}
    </>
  )
}
