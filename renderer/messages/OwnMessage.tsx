import { useT } from '../kit/texts.ts'
import { mentionParts } from '../markdown/mentions.ts'
import styles from './ChatMessage.module.css'
import { useMessageScene } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

const NOBODY: readonly string[] = []

/** What the person said. */
export function OwnMessage({ message: { id, content }, highlight }: ShownMessage) {
  const t = useT()
  const { mentionNames = NOBODY } = useMessageScene()
  return (
    <div className={styles['own']} data-message-id={id} data-highlight={highlight && true}>
      <div role="article" aria-label={t('chat.you')} dir="auto" className={styles['bubble']}>
        {mentionParts(content, mentionNames).map(({ text, mention }, index) => (mention ? <strong key={index}>{text}</strong> : text))}
      </div>
    </div>
  )
}
