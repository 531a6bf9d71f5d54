/*
 * Draws messages from another conversation as a card that starts closed and opens in place.
 * Closed, it lists the first two messages with sender, text and file names; open, it adds the
 * rest, their times, what they quoted, the summary and a note if the forward was cut short. The
 * button is there when opening has more to offer: further messages, a summary, or a text of more
 * than 200 characters.
 */
import { useState } from 'react'

import type { MessageForward } from '#contract/chat/forward.ts'

import { messageDateTime } from '../common/timeLabels.ts'
import { IconTile } from '../kit/IconTile.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './ForwardCard.module.css'

/** So many are shown before the card is opened. */
const PREVIEWED = 2

/** Messages of another conversation that the person handed on. */
export function ForwardCard({ forward }: { forward: MessageForward }) {
  const { language, t } = useTexts()
  const [isOpen, setOpen] = useState(false)
  // The header shows the recorded `messageCount`, while the list and the button go by the
  // `messages` that are at hand, so the two numbers need not agree.
  const { source: { chat, topic }, messages, messageCount, summary, truncated } = forward
  // With five messages the closed card shows the first two, and the open one all five in the same
  // order.
  const shown = isOpen ? messages : messages.slice(0, PREVIEWED)
  return (
    <section aria-label={t('messages.forwardedTitle')} data-open={isOpen} className={styles['card']}>
      <header>
        <IconTile icon="send" tone="pink" />
        <span>{t('messages.forwardedCount', { count: messageCount })}</span>
        <span className={styles['source']}>{topic ? t('messages.forwardedFromTopic', { chat, topic }) : t('messages.forwardedFrom', { chat })}</span>
      </header>
      <ul>
        {shown.map(({ role, sender, at, text, quoted, attachments }, index) => (
          <li key={`${index}:${at}`}>
            <strong>{role === 'user' ? t('chat.you') : sender}</strong>
            {isOpen && <time dateTime={at}>{messageDateTime(new Date(at), language)}</time>}
            {isOpen && quoted && <blockquote>{quoted.text}</blockquote>}
            <p>{[text, ...attachments.map(({ name }) => name)].filter(Boolean).join('\n')}</p>
          </li>
        ))}
      </ul>
      {isOpen && summary && <p><strong>{t('messages.handoffTitle')}</strong> {summary}</p>}
      {isOpen && truncated && <p className={styles['source']}>{t('messages.forwardedTruncated')}</p>}
      {(messages.length > PREVIEWED || isOpen || summary || messages.some(({ text }) => text.length > 200)) && (
        <button type="button" aria-expanded={isOpen} className={styles['toggle']} onClick={() => setOpen(!isOpen)}>
          {t(isOpen ? 'messages.forwardedCollapse' : 'messages.forwardedExpand')}
        </button>
      )}
    </section>
  )
}
