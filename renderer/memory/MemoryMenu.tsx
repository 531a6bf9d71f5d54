/*
 * A button that opens a menu of the given entries beneath itself. The pressed element is the only
 * state: it tells whether the menu is open, where it is placed and what opened it.
 */
import { useState } from 'react'

import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { ContextMenu, MenuItem, type MenuItemProps } from '../kit/menu/ContextMenu.tsx'

/** Something that can be done. */
export interface MemoryMenuEntry extends Pick<MenuItemProps, 'icon' | 'danger' | 'disabled' | 'onClick'> {
  /**
   * Serves as the React key too, so the labels within one menu have to differ.
   */
  label: string
}

/** What can be done with one memory, or with all. */
export function MemoryMenu({ label, entries }: { label: string; entries: readonly MemoryMenuEntry[] }) {
  const [opener, setOpener] = useState<HTMLElement>()
  // Measured anew on each render. The menu starts 4 pixels under the button: a lower edge at 120
  // gives a `y` of 124.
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
          {entries.map(({ label: name, onClick, ...entry }) => (
            <MenuItem
              key={name}
              {...entry}
              onClick={() => {
                // Comes before the action, so the menu closes even if `onClick` throws.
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
