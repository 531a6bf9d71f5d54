/*
 * Renders the add button and, while it is open, a menu of what can be added. The state holds the
 * button element itself, which serves three ends: it marks the menu as open, gives its position
 * and is handed to ContextMenu as the opener. A press on an entry closes the menu and passes the
 * entry's name to the parent.
 */
import { useState } from 'react'

import { Button } from '../kit/Button.tsx'
import { Icon, type IconName } from '../kit/Icon.tsx'
import { IconTile, type TileTone } from '../kit/IconTile.tsx'
import { ContextMenu } from '../kit/menu/ContextMenu.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Connections.module.css'

/**
 * Each key also builds two text keys, such as connections.add.mcp and connections.add.mcpHint, so
 * a new entry needs both texts.
 */
const entries = {
  mcp: { icon: 'plug', tone: 'teal' },
  plugin: { icon: 'folder', tone: 'amber' },
} as const satisfies Record<string, { icon: IconName; tone: TileTone }>

export type AddEntry = keyof typeof entries
/**
 * Object.keys is typed as string[], hence the cast. The menu follows the order of the keys above.
 */
const names = Object.keys(entries) as readonly AddEntry[]

/** Everything that can be added. */
export function AddMenu({ choose, disabled }: { choose: (entry: AddEntry) => void; disabled: boolean }) {
  const t = useT()
  const [opener, setOpener] = useState<HTMLElement>()
  // While closed both values fall back to 0, which has no effect because no menu is rendered then.
  const { left = 0, bottom = 0 } = opener?.getBoundingClientRect() ?? {}
  return (
    <>
      <Button aria-haspopup="menu" aria-expanded={opener !== undefined} disabled={disabled} onClick={({ currentTarget }) => setOpener(opener ? undefined : currentTarget)}>
        <Icon name="plus" size={14} />
        {t('connections.add')}
      </Button>
      {opener && (
        <ContextMenu label={t('connections.add')} opener={opener} x={left} y={bottom + 4} close={() => setOpener(undefined)}>
          {names.map((name) => (
            <button
              key={name}
              type="button"
              role="menuitem"
              tabIndex={-1}
              className={styles['entry']}
              onPointerMove={({ currentTarget }) => currentTarget.focus({ preventScroll: true })}
              onClick={() => {
                setOpener(undefined)
                choose(name)
              }}
            >
              <IconTile {...entries[name]} size="lg" />
              <span>
                <b>{t(`connections.add.${name}`)}</b>
                <small>{t(`connections.add.${name}Hint`)}</small>
              </span>
            </button>
          ))}
        </ContextMenu>
      )}
    </>
  )
}
