import { type CSSProperties, type ReactNode, useId } from 'react'

import { CloseButton } from '../CloseButton.tsx'
import type { IconName } from '../Icon.tsx'
import { IconTile, type TileTone } from '../IconTile.tsx'
import { useT } from '../texts.ts'
import styles from './Overlay.module.css'
import { takeCancel } from './takeCancel.ts'
import { useSettingsDialog } from './useSettingsDialog.ts'

export interface OverlayProps {
  title: string
  /** Called when the dialog has faded out; whoever shows it then takes it off the page. */
  close: () => void
  children: ReactNode
  /** Nothing closes the dialog meanwhile. */
  busy?: boolean
  icon?: IconName
  tone?: TileTone
  /** In place of the icon. */
  titleIcon?: ReactNode
  /** The actions; the body then scrolls above them. */
  footer?: ReactNode
}

export function Overlay({ title, close, children, busy = false, icon, tone = 'neutral', titleIcon, footer }: OverlayProps) {
  const t = useT()
  const titleId = useId()
  const { dialog, closing, close: requestClose, trapFocus } = useSettingsDialog(close)
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      aria-labelledby={titleId}
      data-closing={closing || undefined}
      data-question={tone === 'red' || undefined}
      className={styles['overlay']}
      style={icon && washed(tone)}
      onKeyDown={trapFocus}
      onCancel={(event) => {
        if (takeCancel(event) && !busy) requestClose()
      }}
    >
      <header className={styles['header']}>
        {titleIcon ?? (icon && <IconTile icon={icon} tone={tone} size="lg" />)}
        <h2 id={titleId} className={styles['title']}>{title}</h2>
        <CloseButton label={t('workspace.close')} disabled={busy} onClick={requestClose} />
      </header>
      <div className={styles['body']}>{children}</div>
      {footer && <footer className={styles['footer']}>{footer}</footer>}
    </dialog>
  )
}

/** The top of the dialog takes on the colour of its tile. */
function washed(tone: TileTone): (CSSProperties & { '--page-c': string }) | undefined {
  if (tone === 'neutral') return undefined
  return { '--page-c': tone === 'red' ? 'var(--danger)' : `var(--avatar-${tone})` }
}
