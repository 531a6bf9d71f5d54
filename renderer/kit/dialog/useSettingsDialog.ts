import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'

import { prefersReducedMotion } from '../motion.ts'
import { passEscape } from './passEscape.ts'
import { trapFocus } from './trapFocus.ts'

export interface SettingsDialog {
  dialog: RefObject<HTMLDialogElement | null>
  /** From the moment that closing was asked for: the dialog fades out. */
  closing: boolean
  close: () => void
  trapFocus: (event: KeyboardEvent<HTMLDialogElement>) => void
}

const FADE_MS = 150

/** What every modal dialog does; `onClose` is called when it has faded out, and then takes it off the page. */
export function useSettingsDialog(onClose: () => void): SettingsDialog {
  const dialog = useRef<HTMLDialogElement>(null)
  const [closing, setClosing] = useState(false)
  const closed = useEffectEvent(onClose)

  useLayoutEffect(() => {
    const element = dialog.current
    if (!element) return
    const opener = document.activeElement
    element.showModal()
    const first = element.querySelector<HTMLElement>('[data-dialog-initial-focus]') ?? element.querySelector('button')
    first?.focus({ preventScroll: true })
    const release = passEscape(element)
    return () => {
      release()
      element.close()
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
    }
  }, [])

  useEffect(() => {
    if (!closing) return
    const timer = setTimeout(() => closed(), prefersReducedMotion() ? 0 : FADE_MS)
    return () => clearTimeout(timer)
  }, [closing])

  return { dialog, closing, close: () => setClosing(true), trapFocus }
}
