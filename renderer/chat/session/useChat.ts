import { useEffect, useState } from 'react'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import type { Readable } from '../../base/stores/store.ts'
import { type ChatController, chatController, type FindController } from './controllers.ts'
import { type ChatSnapshot, type ChatTarget, newChat } from './snapshot.ts'

/** Stands in for a conversation until there is a brain to ask. */
const nothing: Readable<ChatSnapshot> = { getSnapshot: () => newChat, subscribe: () => () => {} }

export interface Chat<Controller = ChatController> {
  source: Readable<ChatSnapshot>
  /** Missing while no brain is there to ask. */
  controller?: Controller | undefined
}

interface Startable extends Readable<ChatSnapshot> {
  start: () => Promise<void>
}

/** One conversation, for as long as the component is there. While the brain is away, what it said last stays. */
export function useConversation<Target, Controller extends Startable>(find: FindController<Target, Controller>, target: Target): Chat<Controller> {
  const { peer } = useRpc()
  const [held, hold] = useState<{ peer: BrainPeer; controller: Controller }>()
  let current = held
  if (peer && held?.peer !== peer) {
    current = { peer, controller: find(peer, target, held?.controller.getSnapshot()) }
    hold(current)
  }
  const controller = current?.controller
  useEffect(() => {
    void controller?.start()
  }, [controller])
  return { source: controller ?? nothing, controller: peer && controller }
}

export const useChat = (target: ChatTarget): Chat => useConversation(chatController, target)
