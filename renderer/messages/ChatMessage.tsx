import { memo } from 'react'

import { replyProgressStart } from '#contract/chat/usage.ts'

import { runErrorText } from '../common/failureText.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { useT } from '../kit/texts.ts'
import { Markdown } from '../markdown/Markdown.tsx'
import styles from './ChatMessage.module.css'
import { useMessageScene } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

/** One message of any conversation. */
export const ChatMessage = memo((shown: ShownMessage) => (shown.message.role === 'user' ? <OwnMessage {...shown} /> : <Reply {...shown} />))

function OwnMessage({ message, highlight }: ShownMessage) {
  const t = useT()
  return (
    <div className={styles['own']} role="article" aria-label={t('chat.you')} data-message-id={message.id} data-highlight={highlight && true}>
      {message.content}
    </div>
  )
}

function Reply({ message, highlight, isQueued }: ShownMessage) {
  const t = useT()
  const { bot, botId, name } = useMessageScene()
  const { id, content, status, errorCode } = message
  const isStreaming = status === 'streaming'
  const isWaiting = isStreaming && content === ''
  const answerStart = replyProgressStart(message, content)
  return (
    <div className={styles['reply']} role="article" aria-label={name} aria-busy={isStreaming} data-message-id={id} data-highlight={highlight && true}>
      <BotAvatar bot={bot} size={28} state={isWaiting && !isQueued ? 'thinking' : 'idle'} />
      <div className={styles['text']}>
        {answerStart > 0 && <Markdown text={content.slice(0, answerStart)} botId={botId} messageId={id} settled />}
        <Markdown text={content.slice(answerStart)} botId={botId} messageId={id} settled={!isStreaming} />
        {isWaiting && <span className={styles['note']}>{t('chat.thinking')}</span>}
        {status === 'aborted' && <p className={styles['note']}>{t('chat.stopped')}</p>}
        {status === 'error' && <p role="alert" className={styles['error']}>{runErrorText(errorCode, t) || t('chat.failed')}</p>}
      </div>
    </div>
  )
}
