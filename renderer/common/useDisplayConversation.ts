import { useEffect, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'

import { type SnapshotConversation, useStartupDisplay } from '../base/startup/display.ts'
import { snapshotLook, snapshotMembers } from '../kit/snapshotLook.ts'
import { isoTime, MAX_NAME } from './snapshotEntry.ts'

type DisplayedMessage = Pick<Message, 'id' | 'role' | 'content' | 'status' | 'createdAt' | 'botId'>

export interface DisplayedConversation {
  botId?: string | undefined
  groupId?: string | undefined
  topicId?: string | undefined
  name: string
  /** Whom a direct conversation is with. */
  bot?: Bot | undefined
  /** The members of a group. */
  bots?: readonly Bot[] | undefined
  /** The messages reach back to the beginning. */
  complete: boolean
  messages: readonly DisplayedMessage[]
  /** The history has been read, or can't be. */
  ready: boolean
  failed: boolean
  /** This is the conversation on the screen. */
  visible: boolean
}

const MAX_MESSAGES = 20
const MAX_TEXT = 4_000

/** Each screen that shows a conversation tells of it here, so that the next start can begin with it. */
export function useDisplayConversation(shown: DisplayedConversation): void {
  const { botId, groupId, topicId, name, bot, bots, ready, failed, visible } = shown
  const { setConversation, setHistorySettled } = useStartupDisplay() ?? {}
  const finished = shown.messages.filter(({ role, status }) => role !== 'error' && status === 'done')
  const messages = useUnchanged(finished.slice(-MAX_MESSAGES))
  const complete = shown.complete && finished.length <= MAX_MESSAGES

  useEffect(() => {
    if (visible && (ready || failed)) setHistorySettled?.(true)
  }, [visible, ready, failed, setHistorySettled])

  useEffect(() => {
    if (!visible || !ready || failed) return
    setConversation?.({
      botId,
      groupId,
      topicId,
      name: name.slice(0, MAX_NAME),
      ...(groupId === undefined ? bot && { avatar: snapshotLook(bot) } : snapshotMembers(bots ?? [])),
      complete,
      messages: messages.map((message) => snapshotMessage(message, groupId === undefined ? [] : (bots ?? []))),
    })
  }, [visible, ready, failed, botId, groupId, topicId, name, bot, bots, complete, messages, setConversation])
}

/** The same list as before while it holds the same messages: a growing reply changes the others a hundred times a second. */
function useUnchanged<Item>(list: readonly Item[]): readonly Item[] {
  const [kept, keep] = useState(list)
  if (kept.length === list.length && kept.every((item, index) => item === list[index])) return kept
  keep(list)
  return list
}

function snapshotMessage(
  { id, role, content, createdAt, botId }: DisplayedMessage,
  bots: readonly Bot[],
): SnapshotConversation['messages'][number] {
  const sender = role === 'assistant' ? bots.find((bot) => bot.id === botId) : undefined
  return {
    id,
    role: role === 'user' ? role : 'assistant',
    // The end of a long message is what the screen shows.
    text: content.slice(-MAX_TEXT),
    at: isoTime(createdAt),
    ...(sender && { sender: { name: sender.name.slice(0, MAX_NAME), avatar: snapshotLook(sender) } }),
  }
}
