/*
 * Loads the latest messages of a Bot's conversation through the peer and then keeps them current
 * from the chat events. History, events and the person's own messages all write to one
 * Conversation object, which lives as long as the hook and which React reads through its subscribe
 * and read. The topic id, learnt from the history or from a message sent, decides which events
 * still belong here.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'

import { isDisconnected, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'
import { asShown, Conversation, type ConversationState } from './conversation.ts'

export interface ConversationActions {
  /** Fails when the message did not arrive; it is then shown no more. */
  send: (text: string) => Promise<void>
  stop: () => Promise<void>
}

interface Route {
  botId?: string | undefined
  conversationId?: string | undefined
  groupId?: string | undefined
  threadId?: string | undefined
}

const HISTORY_LENGTH = 200

export interface History {
  topicId: string | undefined
  /** The messages reach back to the beginning of the topic. */
  complete: boolean
  failed: boolean
  /** Reads the messages again. */
  retry: () => void
}

/** The Bot's current conversation, kept up to date with whatever happens in it. */
export function useConversation(botId: string): ConversationState & ConversationActions & History {
  const { peer } = useRpc()
  const [conversation] = useState(() => new Conversation())
  const [topicId, setTopicId] = useState<string>()
  const [complete, setComplete] = useState(false)
  const [failed, setFailed] = useState(false)
  const [attempt, setAttempt] = useState(0)
  const state = useSyncExternalStore(conversation.subscribe, conversation.read)

  useEffect(() => {
    if (!peer) return
    // An answer that comes after the peer or the Bot changed, or after a retry, is dropped, so
    // that an older history can't replace a newer one.
    let current = true
    peer.call('chat.history', { botId, limit: HISTORY_LENGTH }).then(
      (messages) => {
        if (!current) return
        conversation.load(messages.map(asShown))
        setTopicId(messages.at(-1)?.conversationId)
        // Fewer messages than asked for are taken as the whole topic: 120 is complete, while
        // exactly 200 is not, even if nothing came before them.
        setComplete(messages.length < HISTORY_LENGTH)
        setFailed(false)
      },
      (error: unknown) => {
        // A lost connection is no failure to show: the effect reads again as soon as there is
        // another peer.
        if (current && !isDisconnected(error)) setFailed(true)
      },
    )
    return () => {
      current = false
    }
  }, [peer, botId, conversation, attempt])

  // As long as no topic is known, whatever the Bot does outside groups and threads counts;
  // afterwards the topic has to match too.
  const isHere = (route: Route): boolean =>
    route.botId === botId && !route.groupId && !route.threadId && (topicId === undefined || route.conversationId === topicId)

  useRpcEvent('chat.message', (event) => {
    if (isHere(event)) conversation.put(asShown(event.message))
  })
  useRpcEvent('chat.delta', (event) => {
    if (isHere(event)) conversation.append(event.messageId, event.newReply ? `\n\n${event.text}` : event.text)
  })
  useRpcEvent('chat.done', (event) => {
    if (isHere(event)) conversation.end(event.messageId, { status: event.stopReason === 'aborted' ? 'aborted' : 'done', errorCode: null })
  })
  useRpcEvent('chat.error', (event) => {
    if (isHere(event)) conversation.end(event.messageId, { status: 'error', errorCode: event.code })
  })
  useRpcEvent('chat.status', (event) => {
    if (isHere(event)) conversation.run(event.runId)
  })

  return {
    ...state,
    topicId,
    complete,
    failed,
    retry: () => setAttempt(attempt + 1),
    async send(text) {
      // The id is made here so that the message can be shown before the answer comes, and be
      // marked as sent or not sent afterwards.
      const id = crypto.randomUUID()
      conversation.send(id, text)
      try {
        const sent = await requirePeer(peer).call('chat.send', { botId, text, clientMessageId: id })
        setTopicId(sent.conversationId)
        conversation.sent(id)
      } catch (error) {
        conversation.notSent(id)
        throw error
      }
    },
    async stop() {
      if (state.runId) await requirePeer(peer).call('chat.abort', { runId: state.runId })
    },
  }
}
