/*
 * Draws a message of the person: what it answers, what it forwards, its attachments and its text,
 * then how far it got if it was written during a reply. Quote and forward are read from facts
 * recorded with the message, and each part is left out when it has nothing to show. Mentioned
 * names stand out in bold.
 */
import { messageForward } from '#contract/chat/forward.ts'
import { MessageQuoteSchema } from '#contract/chat/quote.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { saidText } from '#contract/execution/question.ts'

import { useT } from '../kit/texts.ts'
import { mentionParts } from '../markdown/mentions.ts'
import { AdditionStatus } from './additions/AdditionStatus.tsx'
import { MessageAttachments } from './attachments/MessageAttachments.tsx'
import styles from './ChatMessage.module.css'
import { ForwardCard } from './ForwardCard.tsx'
import { QuotedMessage } from './QuotedMessage.tsx'
import { useMessageScene, useMessageState } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

/**
 * One shared array keeps the default the same object from render to render.
 */
const NOBODY: readonly string[] = []

/** What the person said. */
export function OwnMessage({ message, highlight }: ShownMessage) {
  const { id, attachments } = message
  const text = saidText(message)
  const forward = messageForward(message)
  // A quote that is missing or doesn't fit the schema gives undefined here instead of throwing, so
  // the message is still drawn, just without it.
  const quote = MessageQuoteSchema.safeParse(recordedFact(message, 'messageQuote')).data
  const t = useT()
  const { readOnly } = useMessageState()
  // In a read-only conversation `AdditionStatus` gets no target and so offers no buttons;
  // otherwise the group is the target where there is one, else the Bot.
  const { botId, groupId, live, mentionNames = NOBODY, Footer } = useMessageScene()
  return (
    <div role="article" aria-label={t('chat.you')} className={styles['own']} data-message-id={id} data-highlight={highlight && true}>
      {quote && <QuotedMessage quote={quote} />}
      {forward && <ForwardCard forward={forward} />}
      <MessageAttachments attachments={attachments} messageId={id} readOnly={readOnly} />
      {text.trim() !== '' && (
        <div dir="auto" className={styles['bubble']}>
          {mentionParts(text, mentionNames).map((part, index) => (part.mention ? <strong key={index}>{part.text}</strong> : part.text))}
        </div>
      )}
      <AdditionStatus message={message} target={readOnly ? undefined : groupId === undefined ? { botId } : { groupId }} live={live} />
      {Footer && <Footer message={message} />}
    </div>
  )
}
