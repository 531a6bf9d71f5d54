/*
 * Shows the messages of a direct chat, or a retry, an empty space or a greeting in their place.
 * The whole chat state is followed here, so this part renders anew with each change to it, while
 * the parent selects single values. Notices are placed among the messages that are loaded, and
 * older messages are fetched through the controller when the timeline asks. Picking a starter only
 * passes its text up through onSuggest.
 */
import { useCallback, useMemo, useRef } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import type { LocalActivity } from '../activity/localActivity.ts'
import { useStore } from '../base/stores/store.ts'
import { useDisplayConversation } from '../common/useDisplayConversation.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { StillAvatars } from '../kit/blinking.ts'
import { useT } from '../kit/texts.ts'
import { NoticesContext } from '../messages/notices/stepNotices.ts'
import { usePlacedNotices } from '../messages/notices/useNotices.ts'
import styles from './ChatScreen.module.css'
import { noActivity } from '../activity/noActivity.ts'
import type { Chat } from './session/useChat.ts'
import { StarterCards } from './StarterCards.tsx'
import { Timeline } from './timeline/Timeline.tsx'
import { useMessageFocus } from './timeline/useMessageFocus.ts'
import { Unreadable } from './Unreadable.tsx'
import { useStarters } from './useStarters.ts'

export interface ConversationProps {
  bot: Bot
  chat: Chat
  notices: readonly ChatNotice[]
  live?: LocalActivity | undefined
  /** Begins a message with a text. */
  onSuggest: (text: string) => void
}

/** What was said so far, or what stands in its place. */
export function Conversation({ bot, chat: { source, controller }, notices, live, onSuggest }: ConversationProps) {
  const t = useT()
  const { messages, runId, topic, conversationId, hasMore, loadingMore, historyReady, historyError } = useStore(source, (state) => state)
  const scroller = useRef<HTMLDivElement>(null)
  const readMore = useCallback(() => void controller?.loadMore(), [controller])
  const { highlight, notice } = useMessageFocus(controller, scroller)
  const now = useStore(live ?? noActivity, (state) => state)
  // The timeline takes a list of activities, and a direct chat has just one. The memo keeps the
  // list identical until the activity changes.
  const activity = useMemo(() => [now], [now])
  // While run "b" is going, an id of "a" counts as queued and "b" does not. With no run going,
  // nothing is queued.
  const isQueued = useCallback((id: string) => runId !== undefined && id !== runId, [runId])
  // True only once the first message of the conversation is loaded, not merely the latest page.
  const complete = historyReady && !hasMore
  const placed = usePlacedNotices(notices, messages, complete)
  // An error after the history was read doesn't count here: the messages stay, and only their
  // beginning shows the failure.
  const failed = historyError && !historyReady
  // Has to stand before the early returns, both as a hook and because it also reports histories
  // that are failed or not yet ready.
  useDisplayConversation({
    botId: bot.id,
    topicId: conversationId,
    name: bot.name,
    bot,
    complete,
    messages,
    ready: historyReady,
    failed,
    visible: true,
  })
  // Failure is tested before readiness, as historyReady is false in both cases and a failed read
  // would otherwise show as an empty space. The greeting comes last, because an empty list means a
  // new conversation only after the history is ready.
  if (failed) return <Unreadable onRetry={() => void controller?.reload()} />
  if (!historyReady) return <div className={styles['space']} />
  if (messages.length === 0) return <Greeting bot={bot} onSuggest={onSuggest} />
  // The order matters: a new attempt shows as 'reading' even if historyError is still set from an
  // earlier one.
  const beginning = complete ? 'complete' : loadingMore ? 'reading' : historyError ? 'failed' : 'more'
  // Only the Bot has said something so far.
  const isUnanswered = complete && topic !== null && runId === undefined && !messages.some(({ role }) => role === 'user')
  return (
    <StillAvatars value>
      {notice && <p role="status" className={styles['notice']}>{t(`chat.focus.${notice}`)}</p>}
      <NoticesContext value={placed.all}>
        <Timeline
          name={bot.name}
          scroller={scroller}
          messages={messages}
          beginning={beginning}
          onMore={readMore}
          isQueued={isQueued}
          notices={placed}
          activity={activity}
          highlight={highlight}
        />
      </NoticesContext>
      {isUnanswered && <Starters bot={bot} onSuggest={onSuggest} />}
    </StillAvatars>
  )
}

/**
 * Shows nothing if the Bot has no starters. Unlike the greeting, it has no general suggestions to
 * fall back on.
 */
function Starters({ bot, onSuggest }: Pick<ConversationProps, 'bot' | 'onSuggest'>) {
  const items = useStarters(bot)
  return items.length > 0 && <div className={styles['starters']}><StarterCards items={items} onPick={onSuggest} /></div>
}

const suggestions = ['suggestion.plan', 'suggestion.write', 'suggestion.learn', 'suggestion.brainstorm'] as const

function Greeting({ bot, onSuggest }: Pick<ConversationProps, 'bot' | 'onSuggest'>) {
  const t = useT()
  const starters = useStarters(bot)
  // The Bot's own starters replace the general suggestions completely, the two are never mixed.
  const items = starters.length > 0 ? starters : suggestions.map((key) => t(key))
  return (
    <div className={styles['greeting']}>
      <BotAvatar bot={bot} size={72} />
      <h1>{t('chat.greeting')}</h1>
      <p>{t('chat.greetingHint', { name: bot.name })}</p>
      <StarterCards items={items} onPick={onSuggest} />
    </div>
  )
}
