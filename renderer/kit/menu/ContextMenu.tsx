import { type ReactNode, useRef } from 'react'
import { createPortal } from 'react-dom'

import { layerHost } from '../floating/layerHost.ts'
import { Icon, type IconName } from '../Icon.tsx'
import styles from './ContextMenu.module.css'
import { menuKeys } from './menuKeys.ts'
import { useMenuPopover } from './useMenuPopover.ts'

export interface ContextMenuProps {
  label: string
  /** What was pressed; it has the focus again afterwards. */
  opener: HTMLElement
  /** Where in the window, in pixels. */
  x: number
  y: number
  /** Takes the menu off the page; may be called more than once. */
  close: () => void
  children: ReactNode
}

/** A menu at the place of a press. Each press makes a menu of its own. */
export function ContextMenu({ label, opener, x, y, close, children }: ContextMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useMenuPopover(menu, opener, x, y, close)
  return createPortal(
    <div
      ref={menu}
      role="menu"
      aria-label={label}
      popover="manual"
      className={styles['menu']}
      onKeyDown={(event) => menuKeys(event, close)}
      onContextMenu={(event) => event.preventDefault()}
    >
      {children}
    </div>,
    layerHost(opener),
  )
}

export interface MenuItemProps {
  icon?: IconName
  children: ReactNode
  /** For what can't be taken back. */
  danger?: boolean
  disabled?: boolean
  onClick: () => void
}

export function MenuItem({ icon, children, danger, disabled, onClick }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      tabIndex={-1}
      disabled={disabled}
      data-danger={danger || undefined}
      className={styles['item']}
      onPointerMove={({ currentTarget }) => currentTarget.focus({ preventScroll: true })}
      onClick={onClick}
    >
      {icon && <Icon name={icon} size={16} />}
      <span>{children}</span>
    </button>
  )
}
