/*
 * Draws the chat timeline from made-up messages, without a running conversation behind it. The
 * messages are built on each render from two texts, so a change of language rewrites them in
 * place, and the scene context supplies the bot and the actions that the message components
 * expect.
 */
import { useRef } from 'react'

import type { Message } from '#contract/chat/message.ts'

import { Timeline } from '../chat/timeline/Timeline.tsx'
import { userBubbleStyle } from '../chat/userBubble.ts'
import { StillAvatars } from '../kit/blinking.ts'
import { NO_NOTICES } from '../messages/notices/placedNotices.ts'
import { MessageSceneContext } from '../messages/scene.ts'
import styles from './chat.module.css'
import { useWords } from './useWords.ts'

/**
 * The identifier and the times are fixed, so the page looks the same on every run.
 */
const bot = {
  id: '00000000-0000-4000-8000-000000000001', name: 'Rosa', isMain: true, category: 'chat', systemPrompt: '',
  avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot', modelProvider: null, modelId: null, thinkingLevel: 'off',
  createdAt: '2026-03-04T08:00:00.000Z', updatedAt: '2026-03-04T08:00:00.000Z',
} as const

/**
 * Kept outside the component so that the context value stays the same object between renders. The
 * actions do nothing, because there is no application here to answer them.
 */
const scene = { botId: bot.id, bot, name: bot.name, retry: () => {}, openModels: () => {}, openCredentials: () => {} }

/** A conversation longer than the window, while its last reply is written. */
export function Conversation() {
  const say = useWords()
  const scroller = useRef<HTMLDivElement>(null)
  // Index 0 is what the user says and index 1 the reply, in the order that `index % 2` picks them
  // below.
  const texts = [
    say('帮我列一下周末徒步要带的东西。', 'What should I pack for a weekend hike?'),
    say(
      '**睡袋、炉子**和足够两天的水。\n\n- 周日有雨，带上雨衣\n- 山上没有信号',
      'A **sleeping bag**, the stove and water for two days.\n\n- Rain is forecast for Sunday, so take a coat\n- There is no signal up there',
    ),
  ]
  // Even indexes are the user's and odd ones the assistant's, so the last of the 24, index 23, is
  // a reply and can be the one still streaming. Changing the length means changing that 23 as
  // well.
  const messages = Array.from({ length: 24 }, (_, index): Message => {
    // Months count from 0, so 2 is March. Minutes beyond 59 roll over into hours: index 23 gives
    // 115 minutes after 08:00, which is 09:55.
    const at = new Date(Date.UTC(2026, 2, 4, 8, index * 5)).toISOString()
    return {
      id: `${index}`,
      conversationId: bot.id,
      role: index % 2 === 0 ? 'user' : 'assistant',
      content: texts[index % 2] ?? '',
      status: index === 23 ? 'streaming' : 'done',
      runId: null,
      errorCode: null,
      usage: null,
      createdAt: at,
      updatedAt: at,
    }
  })
  return (
    <main className={styles['chat']} style={userBubbleStyle(bot.avatarColor)}>
      <StillAvatars value>
        <MessageSceneContext value={scene}>
          <Timeline
            name={bot.name}
            scroller={scroller}
            messages={messages}
            beginning="complete"
            notices={NO_NOTICES}
            activity={[]}
            isQueued={() => false}
          />
        </MessageSceneContext>
      </StillAvatars>
    </main>
  )
}
