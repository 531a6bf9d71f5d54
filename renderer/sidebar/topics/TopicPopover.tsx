/*
 * Draws a button with the title of the open topic and, while it is open, a card below it with the
 * topics given as `children`. Whether the card is open is kept here; the card reports leaving and
 * Escape, and both close it. `place` works out its position from the box of the button and the
 * size of the window.
 */
import { type ReactNode, useId, useState } from 'react'

import { Button } from '../../kit/Button.tsx'
import type { Box, Placement, Size } from '../../kit/floating/usePlacement.ts'
import { Icon } from '../../kit/Icon.tsx'
import { PopupMenuCard } from '../../kit/menu/PopupMenuCard.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './TopicPopover.module.css'

export interface TopicPopoverProps {
  /** Of the topic that is open. */
  title: string
  /** What is known about it could not be read. */
  failed?: boolean
  /**
   * Called by the retry button, which is there only while `failed` is set.
   */
  onRetry?: () => void
  /** The topics to choose from. */
  children: ReactNode
}

/** Names the topic that is open, and opens a list of the others. */
export function TopicPopover({ title, failed = false, onRetry, children }: TopicPopoverProps) {
  const t = useT()
  const id = useId()
  // Kept in state and not in a ref, because the card needs the element itself as a prop and a
  // change here renders again.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        ref={setButton}
        type="button"
        title={title}
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? id : undefined}
        className={styles['button']}
        onClick={() => setOpen(!open)}
      >
        <span>{title}</span>
        <Icon name="chevron" size={12} />
      </button>
      {open && button && (
        <PopupMenuCard
          id={id}
          label={t('workspace.topics')}
          button={button}
          place={place}
          onLeave={() => setOpen(false)}
          onEscape={() => {
            setOpen(false)
            // The card is about to go, and the focus with it, so Escape hands it back to the
            // button without scrolling. `onLeave` leaves the focus where it is.
            button.focus({ preventScroll: true })
          }}
        >
          {failed && (
            <p role="alert" className={styles['failed']}>
              {t('workspace.failed')} <Button variant="ghost" onClick={onRetry}>{t('common.retry')}</Button>
            </p>
          )}
          {children}
        </PopupMenuCard>
      )}
    </>
  )
}

/**
 * Keeps 16 pixels free at both sides. In a window 1000 wide with the button at 900, the width is
 * 380 and `left` becomes 604; in one 320 wide, the width shrinks to 288. With a height of 700 and
 * the button ending at 60, the card starts at 68 and may be 616 high, which leaves 16 below. The
 * height limit never falls under 120, even where less room is left.
 */
function place(button: Box, viewport: Size): Placement {
  const width = Math.min(380, viewport.width - 32)
  return {
    width,
    top: button.bottom + 8,
    left: Math.max(16, Math.min(button.left, viewport.width - width - 16)),
    maxHeight: Math.max(120, viewport.height - button.bottom - 24),
  }
}
