/*
 * Renders the field for writing a message, with one button that either sends or stops. The text is
 * kept as a draft under draftKey, and onSend carries no text, so the parent has to fetch the draft
 * itself. Sending while not ready only remembers the text, and an effect sends it once ready turns
 * true.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react'

import { useComposerDraft } from '../common/composerDrafts.ts'
import { runErrorText } from '../common/failureText.ts'
import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Composer.module.css'

export interface ComposerProps {
  name: string
  draftKey: string
  running: boolean
  /** The brain can take a message. Until then writing goes on, and only sending waits. */
  ready: boolean
  /** Why the last message did not arrive. */
  error?: string | undefined
  onSend: () => void
  onStop: () => void
}

export function Composer({ name, draftKey, running, ready, error, onSend, onStop }: ComposerProps) {
  const t = useT()
  const [text, setText] = useComposerDraft(draftKey)
  const isEmpty = text.trim() === ''
  /** The text that is to be sent as soon as the brain is back, unless it changes. */
  const [waiting, setWaiting] = useState<string>()
  // Sending "hi" while not ready sets waiting to "hi" and disables the button. Typing "hi!" clears
  // waiting, so it must be sent again.
  const isWaiting = !ready && !isEmpty && waiting === text

  const send = (): void => {
    if (isEmpty) return
    if (ready) onSend()
    else setWaiting(text)
  }
  // Reads the current text and onSend without making them dependencies, so the effect reacts to
  // ready alone. The comparison also stops a draft that was changed by something other than typing
  // here.
  const sendWaiting = useEffectEvent(() => {
    if (waiting === text) onSend()
  })
  useEffect(() => {
    if (ready) sendWaiting()
  }, [ready])

  const pressKey = (event: KeyboardEvent): void => {
    // While characters are composed, Enter takes the suggested ones.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Keeps Enter from adding a line break. Shift+Enter has returned above and still adds one.
    event.preventDefault()
    send()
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
          onChange={(event) => {
            setText(event.target.value)
            setWaiting(undefined)
          }}
          onKeyDown={pressKey}
        />
        {running && isEmpty ? (
          <IconButton variant="circle" label={t('chat.stop')} disabled={!ready} onClick={onStop}>
            <Icon name="stop" fill="currentColor" />
          </IconButton>
        ) : (
          <IconButton variant="circle" label={t('chat.send')} disabled={isEmpty || isWaiting} onClick={send}>
            <Icon name="send" strokeWidth={2.2} />
          </IconButton>
        )}
      </div>
      {error ? <p role="alert" className={styles['error']}>{runErrorText(error, t)}</p> : <p className={styles['hint']}>{t('chat.inputHint')}</p>}
    </footer>
  )
}
