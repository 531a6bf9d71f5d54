import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { BotAvatar } from '../kit/Avatar.tsx'
import { useRpc } from '../shell/rpc.ts'
import { useT } from '../shell/settings.ts'
import { Sidebar } from '../sidebar/Sidebar.tsx'
import { useReadWhileShown } from '../sidebar/useReadWhileShown.ts'
import { useWorkspace } from '../sidebar/workspace.ts'
import { useStartupDisplay } from '../startup/display.ts'
import { useDisplayConversation } from '../startup/useDisplayConversation.ts'
import styles from './ChatScreen.module.css'
import { Composer } from './Composer.tsx'
import { MessageList } from './MessageList.tsx'
import { useConversation } from './useConversation.ts'

/** The conversations, and the one that is open. */
export function ChatScreen() {
  const { peer } = useRpc()
  const { bots, entries } = useWorkspace()
  const last = useStartupDisplay()?.snapshot?.conversation
  const [botId, setBotId] = useState(last?.botId)
  const bot = bots.find(({ id }) => id === botId) ?? bots.find(({ isMain }) => isMain)
  const key = bot && `dm:${bot.id}`
  useReadWhileShown(entries.find(({ conversationKey }) => conversationKey === key))

  const open = (conversationKey: string): void => {
    setBotId(conversationKey.slice('dm:'.length))
    peer?.call('sidebar.open', { conversationKey }).catch(() => {})
  }
  return (
    <div className={styles['columns']}>
      <Sidebar current={key} onOpen={open} />
      {bot && <BotChat key={bot.id} bot={bot} />}
    </div>
  )
}

function BotChat({ bot }: { bot: Bot }) {
  const t = useT()
  const { messages, runId, topicId, complete, failed, send, stop } = useConversation(bot.id)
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
          <h1>{bot.name}</h1>
        </header>
      )}
      {isNew && (
        <div className={styles['greeting']}>
          <BotAvatar bot={bot} size={72} />
          <h1>{t('chat.greeting')}</h1>
          <p>{t('chat.greetingHint', { name: bot.name })}</p>
        </div>
      )}
      {messages && !isNew ? <MessageList bot={bot} messages={messages} complete={complete} /> : !isNew && <div className={styles['space']} />}
      {failed && !messages && <p role="alert" className={styles['failed']}>{t('chat.historyFailed')}</p>}
      <Composer name={bot.name} running={runId !== undefined} onSend={send} onStop={stop} />
    </main>
  )
}
