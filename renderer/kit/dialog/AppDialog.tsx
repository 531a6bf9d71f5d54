/*
 * Frames its children as a modal dialog with a title, an optional coloured tile and a close
 * button. The button and Escape both lead to requestClose, which starts the fade unless the dialog
 * is busy or canClose refuses; useSettingsDialog calls the close prop after the fade. Escape has
 * one step before that: it shuts an open disclosure first.
 */
import { type CSSProperties, type ReactNode, useId } from 'react'

import { CloseButton } from '../CloseButton.tsx'
import type { IconName } from '../Icon.tsx'
import { IconTile } from '../IconTile.tsx'
import { useT } from '../texts.ts'
import type { AvatarColor } from '../tones.ts'
import styles from './AppDialog.module.css'
import { takeCancel } from './takeCancel.ts'
import { useSettingsDialog } from './useSettingsDialog.ts'

export interface AppDialogProps {
  title: string
  /** For styles of a single dialog. */
  kind?: string
  mark?: { icon: IconName; tone: AvatarColor }
  /**
   * Holds the dialog open: the close button is disabled and Escape has no effect.
   */
  busy?: boolean
  /** Asked before closing; a false answer keeps the dialog open. */
  canClose?: () => boolean
  /** Called when the dialog has faded out; whoever shows it then takes it off the page. */
  close: () => void
  children: ReactNode
}

/** The frame of the application's own dialogs. */
export function AppDialog({ title, kind, mark, busy = false, canClose, close, children }: AppDialogProps) {
  const t = useT()
  const titleId = useId()
  const { dialog, closing, close: fade, trapFocus } = useSettingsDialog(close)
  const requestClose = (): void => {
    // Only an explicit false refuses. Without canClose the optional call gives undefined, and the
    // fade starts.
    if (!busy && canClose?.() !== false) fade()
  }
  const escape = (): void => {
    // Each Escape shuts one open details element, the first in document order. When busy the
    // search is skipped, and requestClose then does nothing.
    const disclosure = busy ? null : dialog.current?.querySelector<HTMLDetailsElement>('details[open]')
    if (!disclosure) return requestClose()
    disclosure.open = false
    // What had the focus may have been inside the part that is now hidden.
    disclosure.querySelector('summary')?.focus()
  }
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      aria-labelledby={titleId}
      aria-busy={busy || undefined}
      data-app-dialog={kind}
      data-closing={closing || undefined}
      className={styles['dialog']}
      style={mark && colored(mark.tone)}
      onKeyDown={trapFocus}
      onCancel={(event) => {
        // passEscape sends this event for the Escape key. takeCancel refuses its default action,
        // which would close the element without the fade.
        if (takeCancel(event)) escape()
      }}
    >
      <header className={styles['header']}>
        {mark && <IconTile icon={mark.icon} tone={mark.tone} size="lg" />}
        <h2 id={titleId} className={styles['title']}>{title}</h2>
        <CloseButton label={t('appMenu.close')} disabled={busy} onClick={requestClose} />
      </header>
      <div className={styles['body']}>{children}</div>
    </dialog>
  )
}

function colored(tone: AvatarColor): CSSProperties & Record<'--dialog-c' | '--page-c', string> {
  const color = `var(--avatar-${tone})`
  return { '--dialog-c': color, '--page-c': color }
}
