/*
 * Answers three calls about additions to a group conversation: sending one, changing its mode, and
 * asking what became of it. The group and conversation a request names are checked against the
 * stored topic before the chat engine is asked to change anything.
 */
import { chatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { chat as chatOf } from '../../engine/chat.ts'
import { liveMessage } from '../../engine/liveMessage.ts'
import { defineMethods } from '../handlers.ts'

interface Named {
  groupId: string
  conversationId: string
  requestId: string
}

export const methods = defineMethods((brain) => {
  const { store } = brain
  const chat = chatOf(brain)
  // An unknown conversation yields undefined here, which equals no group id, so it is refused like
  // a foreign one.
  const isOfGroup = ({ groupId, conversationId }: Omit<Named, 'requestId'>): boolean => store.topics.get(conversationId)?.groupId === groupId
  const additionOf = (named: Named): Message | undefined => {
    const message = store.messages.get(named.requestId)
    // The message must lie in the named conversation, that conversation in the named group, and
    // the message must be an addition. Callers just see undefined, whichever check failed.
    return message?.conversationId === named.conversationId && isOfGroup(named) && chatAddition(message) ? liveMessage(brain, message) : undefined
  }
  return {
    'groups.append': ({ groupId, conversationId, targetBotId, ...request }) => {
      if (!isOfGroup({ groupId, conversationId })) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
      // Without a name, the person writes to the coordinator.
      const wanted = targetBotId ?? store.groups.get(groupId)?.coordinatorBotId
      // A request that names no target but carries another member's botId is refused, not
      // redirected.
      if (wanted !== request.botId) throw new RpcError(RpcErrorCodes.busy, 'append_target_required')
      return chat.append({ ...request, topicId: conversationId })
    },
    'groups.appendMode': ({ mode, ...named }) => {
      const addition = additionOf(named)
      if (!addition) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
      return chat.setAdditionMode(addition, mode)
    },
    'groups.appendStatus': ({ botId: _botId, ...named }) => {
      // Asked before the store, since a request still in preparation could otherwise be reported
      // as absent.
      if (chat.isPreparing(named.requestId)) return { state: 'preparing', message: null }
      const message = additionOf(named)
      return message ? { state: 'accepted', message } : { state: 'absent', message: null }
    },
  }
})
