/*
 * Pairs a button with a floating card and owns whether that card is open. A press on the button
 * toggles it, and the card reports back through onLeave and onEscape. The children are drawn
 * within InPopupMenu, so a control among them can tell that it is in a menu.
 */
import { type ReactNode, useEffect, useEffectEvent, useId, useState } from 'react'

import { classes } from '../classes.ts'
import { Icon, type IconName } from '../Icon.tsx'
import { InPopupMenu } from './InPopupMenu.ts'
import styles from './PopupMenu.module.css'
import { placeMenu, PopupMenuCard } from './PopupMenuCard.tsx'

export interface PopupMenuProps {
  label: string
  children?: ReactNode
  icon?: IconName
  placement?: 'below' | 'above'
  onOpenChange?: (open: boolean) => void
  disabled?: boolean
  showLabel?: boolean
}

/** A button that opens a card of whatever it is given, as a rule a few actions. Choosing one leaves the card open. */
export function PopupMenu({
  label,
  children,
  icon = 'menu',
  placement = 'below',
  onOpenChange,
  disabled = false,
  showLabel = false,
}: PopupMenuProps) {
  const cardId = useId()
  // State and not a ref: the card is placed by this element, so it is drawn once the element is
  // known.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const [wantsOpen, setOpen] = useState(false)
  // Set back during the render, so a menu that was open when it became disabled doesn't come up
  // again once it is enabled.
  if (wantsOpen && disabled) setOpen(false)
  const open = wantsOpen && !disabled
  const tellOpen = useEffectEvent((now: boolean) => onOpenChange?.(now))
  // Runs on mount as well, so the caller hears false at first. A new onOpenChange alone doesn't
  // run it again.
  useEffect(() => {
    // Whatever a caller's function gives is no clean-up.
    tellOpen(open)
  }, [open])

  return (
    <>
      <button
        ref={setButton}
        type="button"
        aria-label={label}
        title={label}
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? cardId : undefined}
        disabled={disabled}
        className={classes(styles['button'], showLabel && styles['labelled'])}
        onClick={() => setOpen(!open)}
      >
        <Icon name={icon} size={16} />
        {showLabel && <span>{label}</span>}
      </button>
      {open && button && (
        <InPopupMenu value>
          <PopupMenuCard
            id={cardId}
            label={label}
            button={button}
            place={(box, viewport) => placeMenu(box, placement, viewport)}
            onLeave={() => setOpen(false)}
            onEscape={() => {
              // After Escape the focus would be lost with the card, so it goes to the button.
              setOpen(false)
              button.focus({ preventScroll: true })
            }}
          >
            {children}
          </PopupMenuCard>
        </InPopupMenu>
      )}
    </>
  )
}
