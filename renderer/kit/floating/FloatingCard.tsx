import { type HTMLAttributes, useCallback, useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'

import { classes } from '../classes.ts'
import styles from './FloatingCard.module.css'
import { floatingCardAttribute, layerHost } from './layerHost.ts'

export interface FloatingCardProps extends HTMLAttributes<HTMLDivElement> {
  /** What the card belongs to: a press on it is not one outside. */
  anchor: Element
  /** Called for a press outside, and for the focus moving there if the card minds that. */
  onLeave: () => void
  closesOnFocusOutside?: boolean
  /** Given the element, whoever shows the card can place it. */
  onCard: (card: HTMLDivElement | null) => void
}

/** A card above everything else, also above a modal dialog that holds its anchor. Whoever shows it places it. */
export function FloatingCard({
  anchor,
  onLeave,
  closesOnFocusOutside = true,
  onCard,
  className,
  children,
  ...rest
}: FloatingCardProps) {
  const [card, setCard] = useState<HTMLDivElement | null>(null)
  const leave = useEffectEvent(onLeave)
  const attach = useCallback(
    (element: HTMLDivElement | null) => {
      element?.togglePopover(true)
      setCard(element)
      onCard(element)
    },
    [onCard],
  )

  useEffect(() => {
    if (!card) return
    const watch = ({ target }: Event): void => {
      if (target instanceof Node && !card.contains(target) && !anchor.contains(target)) leave()
    }
    document.addEventListener('pointerdown', watch, true)
    if (closesOnFocusOutside) document.addEventListener('focusin', watch, true)
    return () => {
      document.removeEventListener('pointerdown', watch, true)
      document.removeEventListener('focusin', watch, true)
    }
  }, [card, anchor, closesOnFocusOutside])

  return createPortal(
    <div
      {...rest}
      {...{ [floatingCardAttribute]: '' }}
      ref={attach}
      popover="manual"
      className={classes(styles['card'], className)}
    >
      {/* Nothing inside could be measured or focused before the card shows. */}
      {card && children}
    </div>,
    layerHost(anchor),
  )
}
