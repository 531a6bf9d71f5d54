/*
 * Draws a short quote under the name of who said it: the person, the recorded sender or, without
 * one, the scene's name. A quote without text lists its attachments' file names instead.
 */
import type { MessageQuote } from '#contract/chat/quote.ts'

import { useT } from '../kit/texts.ts'
import styles from './QuotedMessage.module.css'
import { useMessageScene } from './scene.ts'

/** What a message answers, in short. */
export function QuotedMessage({ quote: { role, sender, content, attachments = [] } }: { quote: MessageQuote }) {
  const t = useT()
  const { name } = useMessageScene()
  return (
    <blockquote className={styles['quote']}>
      <cite>{role === 'user' ? t('chat.you') : (sender ?? name)}</cite>
      <span>{content || attachments.map((file) => file.name).join(', ')}</span>
    </blockquote>
  )
}
