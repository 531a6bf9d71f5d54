import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'

import type { Readable } from '../base/stores/store.ts'
import { hasDraft, useComposerDraft } from '../common/composerDrafts.ts'
import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Composer.module.css'

export interface ComposerProps {
  name: string
  /** Under which `composerDrafts` keeps the text, the files and the quoted message. */
  draftKey: string
  /** Whose commands a slash offers. */
  bot?: Bot | undefined
  /** What was said so far: it changes with every piece of a reply, so the composer looks into it only when it needs to. */
  conversation: Readable<{ messages: readonly Message[]; conversationId?: string | undefined }>
  /** The model can look at pictures. */
  acceptsImages: boolean
  /** A reply is being written; what is sent now is added to it. */
  running: boolean
  /** A message can be taken. Until then writing goes on, and only sending waits. */
  ready: boolean
  /** The Bot only plans, and changes nothing. */
  planOnly?: boolean | undefined
  /** Sends the draft; without a mode as the conversation does by itself. */
  onSend: (mode?: ChatAdditionMode) => void
  onStop: () => void
  /** Shortens what the model has to read of the conversation. */
  onOrganize?: (() => void) | undefined
  /** Stands left below the field. */
  controls?: ReactNode
}

/** Where a message is written, to one Bot or to many. */
export function Composer({ name, draftKey, running, ready, onSend, onStop, controls }: ComposerProps) {
  const t = useT()
  const [draft, change] = useComposerDraft(draftKey)
  const isEmpty = !hasDraft(draft)
  /** What is to be sent as soon as it can be taken, unless it changes. */
  const [waiting, setWaiting] = useState<typeof draft>()
  const isWaiting = !ready && !isEmpty && waiting === draft

  const send = (): void => {
    if (isEmpty) return
    if (ready) onSend()
    else setWaiting(draft)
  }
  const sendWaiting = useEffectEvent(() => {
    if (waiting === draft) onSend()
  })
  useEffect(() => {
    if (ready) sendWaiting()
  }, [ready])

  const pressKey = (event: KeyboardEvent): void => {
    // While characters are composed, Enter takes the suggested ones.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }

  return (
    <>
      <div className={styles['box']}>
        <textarea
          className={styles['input']}
          rows={1}
          autoFocus
          aria-label={t('chat.placeholder', { name })}
          placeholder={t('chat.placeholder', { name })}
          value={draft.text}
          onChange={({ target }) => change({ text: target.value })}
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
      {controls}
      <p className={styles['hint']}>{t('chat.inputHint')}</p>
    </>
  )
}
