/*
 * Shows the title of the current topic as the opener of a popover that lists the Bot's topics.
 * Title, loading and failure are all derived from the chat's store, and a retry reloads through
 * the controller if there is one.
 */
import { useMemo } from 'react'

import { useStore } from '../base/stores/store.ts'
import { displayTopicTitle } from '../common/displayTopicTitle.ts'
import { topicsOfBot } from '../common/topicOwner.ts'
import { useT } from '../kit/texts.ts'
import { TopicPopover } from '../sidebar/topics/TopicPopover.tsx'
import { Topics } from '../sidebar/topics/Topics.tsx'
import type { Chat } from './session/useChat.ts'

/** Names a conversation's topic, and leads to the Bot's other ones. */
export function TopicMenu({ botId, chat: { source, controller } }: { botId: string; chat: Chat }) {
  const t = useT()
  const { conversationId, topic, isEmpty, isReady } = useStore(source, (state) => ({
    conversationId: state.conversationId,
    topic: state.topic,
    isEmpty: state.messages.length === 0,
    isReady: state.historyReady,
  }))
  // An empty title is treated like a missing one. With messages it reads as untitled; without any,
  // it is a new topic once the history is ready, and loading before that.
  const title = topic?.title ? displayTopicTitle(topic.title, t('messages.forwardedTitle')) : t(isEmpty ? (isReady ? 'workspace.newTopic' : 'common.loading') : 'workspace.untitled')
  const owner = useMemo(() => topicsOfBot(botId), [botId])
  return (
    <TopicPopover title={title} failed={topic === null} onRetry={() => void controller?.reload()}>
      <Topics owner={owner} conversationId={conversationId} />
    </TopicPopover>
  )
}
