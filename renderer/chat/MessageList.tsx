import { memo } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { BotAvatar } from '../kit/Avatar.tsx'
import { runErrorText } from '../shell/failureText.ts'
import { useT } from '../shell/settings.ts'
import type { ShownMessage } from './conversation.ts'
import styles from './MessageList.module.css'

export function MessageList({ bot, messages }: { bot: Bot; messages: readonly ShownMessage[] }) {
  const t = useT()
  return (
    <div className={styles['scroller']}>
      <ol className={styles['list']} aria-label={bot.name}>
        {messages.map((message) =>
          message.role === 'user' ? (
            <li key={message.id} className={styles['own']} aria-label={t('chat.you')}>{message.content}</li>
          ) : (
            <Reply key={message.id} bot={bot} message={message} />
          ),
        )}
      </ol>
    </div>
  )
}

const Reply = memo(({ bot, message }: { bot: Bot; message: ShownMessage }) => {
  const t = useT()
  const { content, status, errorCode } = message
  const waiting = status === 'streaming' && content === ''
  return (
    <li className={styles['reply']} aria-label={bot.name} aria-busy={status === 'streaming'}>
      <BotAvatar bot={bot} size={28} state={waiting ? 'thinking' : 'idle'} />
      <div className={styles['text']}>
        {content}
        {waiting && <span className={styles['note']}>{t('chat.thinking')}</span>}
        {status === 'aborted' && <p className={styles['note']}>{t('chat.stopped')}</p>}
        {status === 'error' && <p role="alert" className={styles['error']}>{runErrorText(errorCode, t) || t('chat.failed')}</p>}
      </div>
    </li>
  )
})
