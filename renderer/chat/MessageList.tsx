/*
 * Lays out the messages of a topic as one list, with a time entry offered before each message and
 * a different form for the person's own messages and for replies. The list scrolls itself when the
 * newest own message changes, and leaves the position alone while a reply grows. Replies are
 * memoized apart from the list, so a new piece of text need not render the others again.
 */
import { Fragment, memo, useEffect, useRef } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { runErrorText } from '../common/failureText.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { useT, useTexts } from '../kit/texts.ts'
import { Markdown } from '../markdown/Markdown.tsx'
import type { ChatMessage } from './session/snapshot.ts'
import styles from './MessageList.module.css'
import { MessageTime } from './MessageTime.tsx'
import { userBubbleStyle } from './userBubble.ts'
import { useToday } from './useToday.ts'

export interface MessageListProps {
  bot: Bot
  messages: readonly ChatMessage[]
  /** The messages reach back to the beginning of the topic. */
  complete: boolean
}

export function MessageList({ bot, messages, complete }: MessageListProps) {
  const { language, t } = useTexts()
  const today = useToday()
  const scroller = useRef<HTMLDivElement>(null)
  // Undefined while no own message is loaded. Older messages put in front don't change it once
  // there is one, so loading history doesn't move the view.
  const newestOwn = messages.findLast(({ role }) => role === 'user')?.id
  // Whoever sends something wants to see it and what comes back, also from further up.
  useEffect(() => {
    // Offset 0 is taken to be the end with the newest messages, so this depends on the scroller's
    // layout. It also runs on mount.
    scroller.current?.scrollTo(0, 0)
  }, [newestOwn])
  return (
    <div ref={scroller} tabIndex={0} className={styles['scroller']}>
      <ol className={styles['list']} style={userBubbleStyle(bot.avatarColor)} aria-label={bot.name}>
        {complete && <li className={styles['time']}>{t('chat.noMoreHistory')}</li>}
        {messages.map((message, index) => (
          <Fragment key={message.id}>
            <MessageTime
              at={message.createdAt}
              previousAt={messages[index - 1]?.createdAt}
              firstTopicMessage={complete && index === 0}
              today={today}
              language={language}
              t={t}
            />
            {message.role === 'user' ? (
              <li className={styles['own']} aria-label={t('chat.you')}>{message.content}</li>
            ) : (
              <Reply bot={bot} message={message} />
            )}
          </Fragment>
        ))}
      </ol>
    </div>
  )
}

/**
 * The memo compares props by identity: a reply is skipped only if its message object is the same
 * one as before, and a changed message has to come as a new object.
 */
const Reply = memo(({ bot, message }: { bot: Bot; message: ChatMessage }) => {
  const t = useT()
  const { content, status, errorCode } = message
  // True only until the first text arrives; after that the reply is still marked busy, but the
  // thinking note goes.
  const waiting = status === 'streaming' && content === ''
  return (
    <li className={styles['reply']} aria-label={bot.name} aria-busy={status === 'streaming'}>
      <BotAvatar bot={bot} size={28} state={waiting ? 'thinking' : 'idle'} />
      <div className={styles['text']}>
        <Markdown text={content} botId={bot.id} messageId={message.id} settled={status !== 'streaming'} />
        {waiting && <span className={styles['note']}>{t('chat.thinking')}</span>}
        {status === 'aborted' && <p className={styles['note']}>{t('chat.stopped')}</p>}
        {status === 'error' && <p role="alert" className={styles['error']}>{runErrorText(errorCode, t) || t('chat.failed')}</p>}
      </div>
    </li>
  )
})
