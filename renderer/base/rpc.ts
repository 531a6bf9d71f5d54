import { createContext, useContext, useEffect, useRef } from 'react'

import type { UiNavigation } from '#contract/app/navigation.ts'
import type { SkillDropBridge } from '#contract/desktop/bridge.ts'
import type { Events } from '#contract/events.ts'
import type { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Peer } from '#contract/rpc/peer.ts'
import type { Name, Payload } from '#contract/rpc/tables.ts'
import type { BrainStatus } from '#contract/wire/status.ts'

export type BrainPeer = Peer<Methods, Events>

export interface RpcContextValue {
  /** There while the brain is ready and can be asked. */
  peer?: BrainPeer
  state: BrainStatus
  /** The latest place that something outside the page asked for, until it is consumed. */
  navigation?: UiNavigation
  consumeNavigation: (navigation: UiNavigation) => void
  /** Makes dropped files readable for the brain, where the window can. */
  registerSkillDrop?: SkillDropBridge
}

export const RpcContext = createContext<RpcContextValue>({ state: 'starting', consumeNavigation: () => {} })

export const useRpc = (): RpcContextValue => useContext(RpcContext)

/** For what a person starts: without a brain it fails as a call does whose connection closes. */
export function requirePeer(peer: BrainPeer | undefined): BrainPeer {
  if (!peer) throw new RpcError(RpcErrorCodes.closed, 'Peer disposed')
  return peer
}

/** A brain that went away is no failure of what it was asked: the next one is asked anew. */
export const isDisconnected = (error: unknown): boolean => error instanceof RpcError && error.code === RpcErrorCodes.closed

/** Calls the handler of the latest render for each event of that name, whichever peer is there. */
export function useRpcEvent<Event extends Name<Events>>(event: Event, handler: (payload: Payload<Events, Event>) => void): void {
  const { peer } = useRpc()
  const latest = useRef(handler)
  useEffect(() => {
    latest.current = handler
  })
  useEffect(() => peer?.on(event, (payload) => latest.current(payload)), [peer, event])
}
