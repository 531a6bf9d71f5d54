import { useT } from '../kit/texts.ts'
import { mentionParts } from '../markdown/mentions.ts'
import { MessageAttachments } from './attachments/MessageAttachments.tsx'
import styles from './ChatMessage.module.css'
import { useMessageScene, useMessageState } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

const NOBODY: readonly string[] = []

/** What the person said. */
export function OwnMessage({ message: { id, content, attachments }, highlight }: ShownMessage) {
  const t = useT()
  const { readOnly } = useMessageState()
  const { mentionNames = NOBODY } = useMessageScene()
  return (
    <div role="article" aria-label={t('chat.you')} className={styles['own']} data-message-id={id} data-highlight={highlight && true}>
      <MessageAttachments attachments={attachments} messageId={id} readOnly={readOnly} />
      {content.trim() !== '' && (
        <div dir="auto" className={styles['bubble']}>
          {mentionParts(content, mentionNames).map(({ text, mention }, index) => (mention ? <strong key={index}>{text}</strong> : text))}
        </div>
      )}
    </div>
  )
}
