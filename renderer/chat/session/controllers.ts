import type { BrainPeer } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { ChatSession } from './session.ts'
import type { ChatSnapshot, ChatTarget } from './snapshot.ts'

/** What a screen may do with a conversation. */
export type ChatController = Pick<
  ChatSession,
  | 'getSnapshot' | 'subscribe' | 'start' | 'reload' | 'loadMore' | 'send' | 'retry' | 'abort' | 'setBeginning' | 'dismissError'
  | 'canEvict' | 'dispose'
>

const MAX_CONTROLLERS = 32

/**
 * The conversation of that target. Whoever leaves one and comes back finds it as it went on meanwhile. A new one begins with
 * what is `known` of it from an earlier brain.
 */
export function chatController(peer: BrainPeer, target: ChatTarget, known?: ChatSnapshot): ChatController {
  const controllers = controllersOf(peer)
  const key = targetKey(target)
  const existing = controllers.get(key)
  if (existing) return existing
  for (const controller of controllers.values()) {
    if (controllers.size < MAX_CONTROLLERS) break
    if (controller.canEvict()) controller.dispose()
  }
  const controller: ChatController = new ChatSession(peer, target, known, () => {
    if (controllers.get(key) === controller) controllers.delete(key)
  })
  controllers.set(key, controller)
  return controller
}

export const targetKey = ({ botId, topicId, draftId }: ChatTarget): string =>
  JSON.stringify([botId, topicId ?? null, draftId ?? null])

const controllersOf = perPeer(
  () => new Map<string, ChatController>(),
  (controllers) => {
    for (const controller of controllers.values()) controller.dispose()
  },
)
