import { useEffect, useState } from 'react'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import type { Readable } from '../../base/stores/store.ts'
import { type ChatController, chatController } from './controllers.ts'
import { type ChatSnapshot, type ChatTarget, newChat } from './snapshot.ts'

/** Stands in for a conversation until there is a brain to ask. */
const nothing: Readable<ChatSnapshot> = { getSnapshot: () => newChat, subscribe: () => () => {} }

export interface Chat {
  source: Readable<ChatSnapshot>
  /** Missing while no brain is there to ask. */
  controller?: ChatController | undefined
}

/** One conversation, for as long as the component is there. While the brain is away, what it said last stays. */
export function useChat(target: ChatTarget): Chat {
  const { peer } = useRpc()
  const [held, hold] = useState<{ peer: BrainPeer; controller: ChatController }>()
  let current = held
  if (peer && held?.peer !== peer) {
    current = { peer, controller: chatController(peer, target, held?.controller.getSnapshot()) }
    hold(current)
  }
  const controller = current?.controller
  useEffect(() => {
    void controller?.start()
  }, [controller])
  return { source: controller ?? nothing, controller: peer && controller }
}
