import { useEffect, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { BotAvatar } from '../kit/Avatar.tsx'
import { useRpc, useRpcEvent } from '../shell/rpc.ts'
import { useT } from '../shell/settings.ts'
import styles from './ChatScreen.module.css'
import { Composer } from './Composer.tsx'
import { MessageList } from './MessageList.tsx'
import { useConversation } from './useConversation.ts'

/** The main Bot's conversation. */
export function ChatScreen() {
  const bot = useMainBot()
  return bot ? <BotChat key={bot.id} bot={bot} /> : null
}

function useMainBot(): Bot | undefined {
  const { peer } = useRpc()
  const [bot, setBot] = useState<Bot>()
  const [changes, setChanges] = useState(0)
  useRpcEvent('bots.changed', () => setChanges((count) => count + 1))
  useEffect(() => {
    let current = true
    peer?.call('bots.list').then(
      (bots) => {
        if (current) setBot(bots.find(({ isMain }) => isMain))
      },
      () => {},
    )
    return () => {
      current = false
    }
  }, [peer, changes])
  return bot
}

function BotChat({ bot }: { bot: Bot }) {
  const t = useT()
  const { messages, runId, failed, send, stop } = useConversation(bot.id)
  const isNew = messages?.length === 0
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
      {messages && !isNew ? <MessageList bot={bot} messages={messages} /> : !isNew && <div className={styles['space']} />}
      {failed && !messages && <p role="alert" className={styles['failed']}>{t('chat.historyFailed')}</p>}
      <Composer name={bot.name} running={runId !== undefined} onSend={send} onStop={stop} />
    </main>
  )
}
