import type { BrainPeer } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import type { Readable } from '../../base/stores/store.ts'
import type { SessionOptions } from './conversationSession.ts'
import { ChatSession } from './session.ts'
import type { ChatSnapshot, ChatTarget } from './snapshot.ts'

/** What a screen may do with any conversation. */
export type ConversationControls =
  | 'getSnapshot' | 'subscribe' | 'start' | 'reload' | 'loadMore' | 'setBeginning' | 'dismissError' | 'canEvict' | 'dispose'

export type ChatController = Pick<ChatSession, ConversationControls | 'send' | 'retry' | 'abort'>

interface Controller extends Readable<ChatSnapshot> {
  canEvict: () => boolean
  dispose: () => void
}

/** Gives the conversation of a target. A new one begins with what is `known` of it from an earlier brain. */
export type FindController<Target, Found> = (peer: BrainPeer, target: Target, known?: ChatSnapshot) => Found

const MAX_CONTROLLERS = 32

/** Keeps the conversations of one kind: whoever leaves one and comes back finds it as it went on meanwhile. */
export function keepControllers<Target, Kept extends Controller>(
  keyOf: (target: Target) => string,
  create: (target: Target, options: SessionOptions) => Kept,
): FindController<Target, Kept> {
  const controllersOf = perPeer(
    () => new Map<string, Kept>(),
    (controllers) => {
      for (const controller of controllers.values()) controller.dispose()
    },
  )
  return (peer, target, known) => {
    const controllers = controllersOf(peer)
    const key = keyOf(target)
    const existing = controllers.get(key)
    if (existing) return existing
    for (const controller of controllers.values()) {
      if (controllers.size < MAX_CONTROLLERS) break
      if (controller.canEvict()) controller.dispose()
    }
    const retire = (): void => {
      if (controllers.get(key) === controller) controllers.delete(key)
    }
    const controller: Kept = create(target, { peer, known, retire })
    controllers.set(key, controller)
    return controller
  }
}

export const targetKey = ({ botId, topicId, draftId }: ChatTarget): string =>
  JSON.stringify([botId, topicId ?? null, draftId ?? null])

export const chatController = keepControllers(targetKey, (target, options): ChatController => new ChatSession(target, options))
