/*
 * Shows how many messages are chosen and lets the person copy, forward or drop them. The selection
 * object holds the state shared with the messages; this bar reads it and ends it after a
 * successful copy, a finished forward, a cancel or Escape. A failed copy keeps the selection, so
 * it can be tried again.
 */
import { useEffect, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { saidText } from '#contract/execution/question.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useStore } from '../../base/stores/store.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import type { Selection } from './selection.ts'
import styles from './SelectionBar.module.css'
import { TransferDialog } from './TransferDialog.tsx'

export interface SelectionBarProps {
  selection: Selection
  /** Of whoever wrote a message. */
  nameOf: (message: Message) => string
}

/** What can be done with the chosen messages, in place of the composer's field. */
export function SelectionBar({ selection, nameOf }: SelectionBarProps) {
  const t = useT()
  const { isOn, chosen } = useStore(selection, (state) => state)
  const [hasFailed, setFailed] = useState(false)
  const [isForwarding, setForwarding] = useState(false)
  // The focus may be anywhere, for the menu that began the selection is gone.
  useEffect(() => {
    // The listener is on the document only while a selection is on, and the cleanup takes it off
    // again.
    if (!isOn) return
    const pressKey = (event: KeyboardEvent): void => {
      // Escape inside a dialog belongs to that dialog, such as the one for forwarding, and must
      // not end the selection behind it. A key that something else has handled is left alone as
      // well.
      const isInDialog = event.target instanceof Element && event.target.closest('dialog') !== null
      if (event.key === 'Escape' && !event.defaultPrevented && !isInDialog) selection.end()
    }
    document.addEventListener('keydown', pressKey)
    return () => document.removeEventListener('keydown', pressKey)
  }, [isOn, selection])
  if (!isOn) return null
  const copy = (): void => {
    setFailed(false)
    // The method is passed without its object, here and to the buttons, so it has to work without
    // a receiver and ignore its arguments.
    navigator.clipboard.writeText(asText(chosen, nameOf, t)).then(selection.end, () => setFailed(true))
  }
  const label = t('messages.selected', { count: chosen.length })
  return (
    <div role="toolbar" aria-label={label} className={styles['bar']}>
      <span role="status">{label}</span>
      {hasFailed && <span role="alert" className={styles['failed']}>{t('messages.copyFailed')}</span>}
      <Button variant="secondary" disabled={chosen.length === 0} onClick={copy}>{t('messages.copy')}</Button>
      <Button variant="secondary" disabled={chosen.length === 0} onClick={() => setForwarding(true)}>{t('messages.forward')}</Button>
      <Button variant="ghost" onClick={selection.end}>{t('common.cancel')}</Button>
      {isForwarding && <TransferDialog messages={chosen} close={() => setForwarding(false)} onDone={selection.end} />}
    </div>
  )
}

/**
 * Keeps the order of the given messages and puts a name above each. Two messages become "You:",
 * "Hi", an empty line, "Bot:" and "Hello", each on its own line.
 */
const asText = (messages: readonly Message[], nameOf: SelectionBarProps['nameOf'], t: Translator): string =>
  messages.map((message) => `${message.role === 'user' ? t('chat.you') : nameOf(message)}:\n${saidText(message)}`).join('\n\n')
