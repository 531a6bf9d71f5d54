import { type KeyboardEvent, useState } from 'react'

import { callErrorText } from '../common/failureText.ts'
import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Composer.module.css'

export interface ComposerProps {
  name: string
  running: boolean
  /** What was written and not yet sent, by conversation: it outlives the composer. */
  drafts: Map<string, string>
  conversation: string
  onSend: (text: string) => Promise<void>
  onStop: () => Promise<void>
}

export function Composer({ name, running, drafts, conversation, onSend, onStop }: ComposerProps) {
  const t = useT()
  const [text, showText] = useState(drafts.get(conversation) ?? '')
  const [failure, setFailure] = useState<{ error: unknown }>()
  const isEmpty = text.trim() === ''

  const setText = (next: string): void => {
    drafts.set(conversation, next)
    showText(next)
  }
  const send = async (): Promise<void> => {
    if (isEmpty) return
    setText('')
    setFailure(undefined)
    try {
      await onSend(text)
    } catch (error) {
      // What came meanwhile stays, after the message that has to be sent again.
      const current = drafts.get(conversation)
      setText(current ? `${text}\n${current}` : text)
      setFailure({ error })
    }
  }
  const pressKey = (event: KeyboardEvent): void => {
    // While characters are composed, Enter takes the suggested ones.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }

  return (
    <footer className={styles['footer']}>
      <div className={styles['box']}>
        <textarea
          className={styles['input']}
          rows={1}
          autoFocus
          aria-label={t('chat.placeholder', { name })}
          placeholder={t('chat.placeholder', { name })}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={pressKey}
        />
        {running && isEmpty ? (
          <IconButton variant="circle" label={t('chat.stop')} onClick={() => void onStop().catch(() => {})}>
            <Icon name="stop" fill="currentColor" />
          </IconButton>
        ) : (
          <IconButton variant="circle" label={t('chat.send')} disabled={isEmpty} onClick={() => void send()}>
            <Icon name="send" strokeWidth={2.2} />
          </IconButton>
        )}
      </div>
      {failure ? <p role="alert" className={styles['error']}>{callErrorText(failure.error, t)}</p> : <p className={styles['hint']}>{t('chat.inputHint')}</p>}
    </footer>
  )
}
