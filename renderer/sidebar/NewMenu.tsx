/*
 * Offers the three things that can be made from the sidebar, in a menu under a plus button. A
 * choice comes by click or by a modifier with a digit, and both go through choose, which closes
 * the menu before it opens anything. A Bot or a group is handed to the app's navigation as a
 * dialog, while the dialog for a section is held here in local state.
 */
import { useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { hostPlatform } from '../base/hostPlatform.ts'
import { useNavigation } from '../base/navigation.ts'
import { IconButton } from '../kit/Button.tsx'
import { Icon, type IconName } from '../kit/Icon.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { ContextMenu } from '../kit/menu/ContextMenu.tsx'
import { useT } from '../kit/texts.ts'
import type { AvatarColor } from '../kit/tones.ts'
import type { MenuPlace } from './ConversationRow.tsx'
import { SectionDialog } from './dialogs/SectionDialog.tsx'
import styles from './NewMenu.module.css'

interface Item {
  /**
   * Bot and group are passed on as the dialog's kind, so their names have to be ones it knows.
   * Section is handled apart.
   */
  id: 'bot' | 'group' | 'section'
  icon: IconName
  tone: AvatarColor
  title: TextKey
  note: TextKey
}

/**
 * The order counts: an item's position gives its digit, both in the label and when a key is
 * pressed. Moving an entry changes its shortcut.
 */
const items: readonly Item[] = [
  { id: 'bot', icon: 'bot', tone: 'violet', title: 'workspace.newBot', note: 'workspace.createNote' },
  { id: 'group', icon: 'users', tone: 'teal', title: 'workspace.newGroup', note: 'workspace.newGroupNote' },
  { id: 'section', icon: 'folder', tone: 'amber', title: 'workspace.newSectionItem', note: 'workspace.newSectionNote' },
]

/** The button beside the sidebar's title, with all that can be made there. */
export function NewMenu() {
  const t = useT()
  const { showDialog } = useNavigation()
  // Undefined means closed. Otherwise it holds where to draw the menu and which button it belongs
  // to.
  const [menu, setMenu] = useState<MenuPlace>()
  const [makesSection, setMakesSection] = useState(false)
  // Decides just which modifier is shown and announced. The key handler accepts either one on
  // every platform.
  const isMac = hostPlatform() === 'darwin'

  const close = (): void => setMenu(undefined)
  const choose = (id: Item['id']): void => {
    close()
    // The state outlives the menu, so the section dialog can stay after the menu has gone.
    if (id === 'section') setMakesSection(true)
    else showDialog({ owner: 'new-chat', key: crypto.randomUUID(), state: { kind: id } })
  }
  return (
    <>
      <IconButton
        variant="ghost"
        label={t('workspace.new')}
        title={t('workspace.new')}
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        onClick={({ currentTarget: opener }) => {
          const { left, bottom } = opener.getBoundingClientRect()
          // A press while the menu is open closes it. Otherwise it goes six pixels below the
          // button: with a bottom edge at 40, y is 46.
          setMenu(menu ? undefined : { x: left, y: bottom + 6, opener })
        }}
      >
        <Icon name="plus" size={18} />
      </IconButton>
      {menu && (
        <ContextMenu {...menu} label={t('workspace.new')} close={close}>
          {items.map(({ id, icon, tone, title, note }, index) => (
            <button
              key={id}
              type="button"
              role="menuitem"
              tabIndex={-1}
              aria-keyshortcuts={`${isMac ? 'Meta' : 'Control'}+${index + 1}`}
              className={styles['item']}
              onPointerMove={({ currentTarget }) => currentTarget.focus({ preventScroll: true })}
              onKeyDown={(event) => {
                // The digit chooses, not the item that has the focus. Ctrl+2 gives index 1, the
                // group. A letter becomes NaN and 0 becomes -1, and both find nothing, as does a
                // digit past the end of the list.
                const chosen = event.metaKey || event.ctrlKey ? items[Number(event.key) - 1] : undefined
                // Keys that choose nothing are left to bubble, so the surrounding menu can still
                // handle them.
                if (!chosen) return
                event.preventDefault()
                event.stopPropagation()
                choose(chosen.id)
              }}
              onClick={() => choose(id)}
            >
              <IconTile icon={icon} tone={tone} />
              <span>
                <b>{t(title)}</b>
                <small>{t(note)}</small>
              </span>
              <kbd>{isMac ? '⌘' : 'Ctrl+'}{index + 1}</kbd>
            </button>
          ))}
        </ContextMenu>
      )}
      {makesSection && <SectionDialog close={() => setMakesSection(false)} />}
    </>
  )
}
