/*
 * Draws a reply's text in two parts cut at one index: what was written on the way, folded behind a
 * button, and the answer itself. Both go through the same Markdown with the same source. The first
 * part counts as settled at once, the answer only when streaming ends, which is also when its time
 * appears.
 */
import { type ReactNode, useId, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { replyProgressStart } from '#contract/chat/usage.ts'

import { dayOf, messageClock, messageDateTime } from '../common/timeLabels.ts'
import { useToday } from '../common/useToday.ts'
import { Icon } from '../kit/Icon.tsx'
import { useTexts } from '../kit/texts.ts'
import { Markdown } from '../markdown/Markdown.tsx'
import styles from './ReplyContent.module.css'
import { useMessageScene } from './scene.ts'

export interface ReplyContentProps {
  message: Message
  botId: string
  /** The Bot waits for the person's answer. */
  isPaused?: boolean | undefined
}

/** A reply's text. What the Bot wrote on the way to it is folded away. */
export function ReplyContent({ message, botId, isPaused = false }: ReplyContentProps) {
  const { mentionNames } = useMessageScene()
  const { id, content, status } = message
  // If "Looking. Done." has its answer at index 9, "Looking. " is folded away and "Done." shown;
  // at index 0 there is nothing to fold.
  const answerStart = replyProgressStart(message, content)
  const progress = content.slice(0, answerStart)
  const isStreaming = status === 'streaming'
  const source = { botId, messageId: id, mentionNames }
  return (
    <>
      {progress.trim() !== '' && <Progress><Markdown {...source} text={progress} settled /></Progress>}
      <div dir="auto" className={styles['answer']} data-writing={(isStreaming && !isPaused) || undefined}>
        <Markdown {...source} text={content.slice(answerStart)} settled={!isStreaming} />
        {!isStreaming && <SentTime at={message.createdAt} />}
      </div>
    </>
  )
}

/**
 * The outer `div` stays in the page while closed, so `aria-controls` has an element to point to,
 * but its content is only rendered once opened.
 */
function Progress({ children }: { children: ReactNode }) {
  const { t } = useTexts()
  const [isOpen, setOpen] = useState(false)
  const history = useId()
  return (
    <div className={styles['progress']}>
      <button
        type="button"
        aria-expanded={isOpen}
        aria-controls={history}
        aria-label={t(isOpen ? 'chat.progress.collapse' : 'chat.progress.expand')}
        className={styles['toggle']}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon name="chevronRight" size={14} />
        {t('chat.progress.label')}
      </button>
      <div id={history} hidden={!isOpen} className={styles['history']}>{isOpen && children}</div>
    </div>
  )
}

/** Seen by whoever rests the pointer on the reply. */
function SentTime({ at }: { at: string }) {
  const { language } = useTexts()
  const today = useToday()
  const date = new Date(at)
  // An unreadable time is left out rather than shown as an invalid date.
  if (Number.isNaN(date.getTime())) return null
  // A reply from today shows just the clock, with the full date in its title; an older one shows
  // the full date itself.
  const full = messageDateTime(date, language)
  return (
    <time dateTime={at} title={full} className={styles['time']}>
      {dayOf(date) === today ? messageClock(date, language) : full}
    </time>
  )
}
