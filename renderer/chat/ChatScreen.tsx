import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { useWorkspace } from '../base/workspace.ts'
import { useDisplayConversation } from '../common/useDisplayConversation.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { StillAvatars } from '../kit/blinking.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import { useReadWhileShown } from '../sidebar/useReadWhileShown.ts'
import styles from './ChatScreen.module.css'
import { Composer } from './Composer.tsx'
import { MessageList } from './MessageList.tsx'
import { useConversation } from './useConversation.ts'
import { useShownBot } from './useShownBot.ts'

/** The conversation that is open. */
export function ChatScreen() {
  const { view } = useNavigation()
  const { entries, error, refresh } = useWorkspace()
  const bot = useShownBot()
  const [drafts] = useState(() => new Map<string, string>())
  useReadWhileShown(entries.find(({ conversationKey }) => conversationKey === `dm:${bot?.id}`))
  if (!bot) return <main className={styles['screen']}>{error && <Unreadable onRetry={refresh} />}</main>
  // Another topic is another conversation, also with the same Bot.
  return <BotChat key={`${bot.id} ${view.name === 'chat' ? view.topicId : ''}`} bot={bot} drafts={drafts} />
}

function BotChat({ bot, drafts }: { bot: Bot; drafts: Map<string, string> }) {
  const t = useT()
  const { messages, runId, topicId, complete, failed, retry, send, stop } = useConversation(bot.id)
  const isNew = messages?.length === 0
  useDisplayConversation({
    botId: bot.id,
    topicId,
    name: bot.name,
    bot,
    complete,
    messages: messages ?? [],
    ready: messages !== undefined,
    failed: failed && !messages,
    visible: true,
  })
  return (
    <main className={styles['screen']}>
      {!isNew && (
        <header className={styles['header']}>
          <BotAvatar bot={bot} size={28} state={runId ? 'working' : 'idle'} />
          <h1 title={bot.name}>{bot.name}</h1>
        </header>
      )}
      {isNew && (
        <div className={styles['greeting']}>
          <BotAvatar bot={bot} size={72} />
          <h1>{t('chat.greeting')}</h1>
          <p>{t('chat.greetingHint', { name: bot.name })}</p>
        </div>
      )}
      {!messages && (failed ? <Unreadable onRetry={retry} /> : <div className={styles['space']} />)}
      {messages && !isNew && <StillAvatars value><MessageList bot={bot} messages={messages} complete={complete} /></StillAvatars>}
      <Composer name={bot.name} running={runId !== undefined} drafts={drafts} conversation={bot.id} onSend={send} onStop={stop} />
    </main>
  )
}

function Unreadable({ onRetry }: { onRetry: () => void }) {
  const t = useT()
  return (
    <div className={styles['greeting']}>
      <p role="alert">{t('chat.historyFailed')}</p>
      <Button variant="secondary" onClick={onRetry}>{t('common.retry')}</Button>
    </div>
  )
}
