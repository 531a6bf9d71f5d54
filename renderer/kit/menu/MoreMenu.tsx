/*
 * Draws a button that opens a ContextMenu just below itself, with an item for each entry that
 * isn't false. The pressed button is the only state: while it is held, the menu is shown, placed
 * by the button's rectangle and given the button as its opener. Clearing it takes the menu away.
 */
import { useState } from 'react'

import { IconButton } from '../Button.tsx'
import { Icon } from '../Icon.tsx'
import { ContextMenu, MenuItem, type MenuItemProps } from './ContextMenu.tsx'

/** Something that can be done. */
export interface MoreMenuEntry extends Pick<MenuItemProps, 'icon' | 'danger' | 'disabled' | 'onClick'> {
  /**
   * Also the item's React key, so it must be unique within a menu.
   */
  label: string
}

export interface MoreMenuProps {
  label: string
  /** What isn't possible at all is left out. */
  entries: readonly (MoreMenuEntry | false)[]
}

/** A button with three dots, for what else can be done with the thing beside it. */
export function MoreMenu({ label, entries }: MoreMenuProps) {
  const [opener, setOpener] = useState<HTMLElement>()
  const place = opener?.getBoundingClientRect()
  return (
    <>
      <IconButton
        variant="ghost"
        label={label}
        title={label}
        aria-haspopup="menu"
        aria-expanded={opener !== undefined}
        onClick={({ currentTarget }) => setOpener(opener ? undefined : currentTarget)}
      >
        <Icon name="more" size={16} />
      </IconButton>
      {opener && place && (
        <ContextMenu label={label} opener={opener} x={place.left} y={place.bottom + 4} close={() => setOpener(undefined)}>
          {entries.filter((entry) => entry !== false).map(({ label: name, onClick, ...entry }) => (
            <MenuItem
              key={name}
              {...entry}
              onClick={() => {
                // Asked for first, so the menu closes even if the action throws.
                setOpener(undefined)
                onClick()
              }}
            >
              {name}
            </MenuItem>
          ))}
        </ContextMenu>
      )}
    </>
  )
}
