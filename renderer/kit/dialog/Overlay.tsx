import { type CSSProperties, type ReactNode, useId } from 'react'

import { Button } from '../Button.tsx'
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
  /** Asked when the dialog is left without a choice; a false answer keeps it open. */
  canClose?: () => boolean
  children: ReactNode
  /** Nothing closes the dialog meanwhile. */
  busy?: boolean
  icon?: IconName
  tone?: TileTone
  /** As wide as a few fields need. */
  narrow?: boolean
  /** In place of the icon. */
  titleIcon?: ReactNode
  /** What the dialog is for. The way out stands beside it, and the body scrolls above both. */
  action?: ReactNode
  /** Why the action failed. */
  problem?: string | undefined
  /** In place of an action and the way out. */
  footer?: ReactNode
}

export function Overlay({ title, close, canClose, children, busy = false, icon, tone = 'neutral', narrow, titleIcon, action, problem, footer }: OverlayProps) {
  const t = useT()
  const titleId = useId()
  const { dialog, closing, close: fade, trapFocus } = useSettingsDialog(close)
  const leave = (): void => {
    if (canClose?.() !== false) fade()
  }
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      aria-labelledby={titleId}
      data-closing={closing || undefined}
      data-question={tone === 'red' || undefined}
      data-narrow={narrow || undefined}
      className={styles['overlay']}
      style={icon && washed(tone)}
      onKeyDown={trapFocus}
      onCancel={(event) => {
        if (takeCancel(event) && !busy) leave()
      }}
    >
      <header className={styles['header']}>
        {titleIcon ?? (icon && <IconTile icon={icon} tone={tone} size="lg" />)}
        <h2 id={titleId} className={styles['title']}>{title}</h2>
        <CloseButton label={t('workspace.close')} disabled={busy} onClick={leave} />
      </header>
      <div className={styles['body']}>{children}</div>
      {action && (
        <footer className={styles['footer']}>
          {problem && <p role="alert" className={styles['problem']}>{problem}</p>}
          <Button variant="secondary" disabled={busy} onClick={close}>{t('common.cancel')}</Button>
          {action}
        </footer>
      )}
      {footer && <footer className={styles['footer']}>{footer}</footer>}
    </dialog>
  )
}

/** The top of the dialog takes on the colour of its tile. */
function washed(tone: TileTone): (CSSProperties & { '--page-c': string }) | undefined {
  if (tone === 'neutral') return undefined
  return { '--page-c': tone === 'red' ? 'var(--danger)' : `var(--avatar-${tone})` }
}
