/*
 * Lists what can be done with a conversation and reports the choice to its owner without carrying
 * anything out. The entry decides the wording of pin and read, while the Bot or group decides
 * which items appear. When neither is known, pinning, moving, the read mark, copying and hiding
 * remain.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { SidebarEntry } from '#contract/sidebar/sidebar.ts'

import { ContextMenu, MenuItem } from '../kit/menu/ContextMenu.tsx'
import { useT } from '../kit/texts.ts'
import type { MenuPlace } from './ConversationRow.tsx'

/**
 * Each item reports one of these. Pin and read are toggles, so the receiver has to look at the
 * entry to know which way to go.
 */
export type ConversationAction = 'pin' | 'move' | 'read' | 'profile' | 'rename' | 'copy' | 'hide' | 'archive'

export interface ConversationMenuProps extends MenuPlace {
  entry: SidebarEntry
  bot: Bot | undefined
  group: Group | undefined
  /** It has a topic, whose ID can be copied. */
  hasTopic: boolean
  close: () => void
  choose: (action: ConversationAction) => void
}

/**
 * What is left in place is x, y and opener, handed on to the ContextMenu as they came.
 */
export function ConversationMenu({ entry, bot, group, hasTopic, close, choose, ...place }: ConversationMenuProps) {
  const t = useT()
  // Makes a click handler for one action. The menu is closed first, so that a dialog or field
  // opened by choose doesn't appear while the menu is still meant to be open.
  const act = (action: ConversationAction) => () => {
    close()
    choose(action)
  }
  return (
    <ContextMenu {...place} label={t('workspace.menu')} close={close}>
      <MenuItem icon="pin" onClick={act('pin')}>{t(entry.pinnedAt ? 'workspace.unpin' : 'workspace.pin')}</MenuItem>
      <MenuItem icon="folder" onClick={act('move')}>{t('workspace.move')}</MenuItem>
      <MenuItem icon="dot" onClick={act('read')}>{t(entry.unread ? 'workspace.read' : 'workspace.unread')}</MenuItem>
      <hr />
      {bot && <MenuItem icon="bot" onClick={act('profile')}>{t('panel.open')}</MenuItem>}
      {(bot ?? group) && <MenuItem icon="edit" onClick={act('rename')}>{t('workspace.rename')}</MenuItem>}
      <MenuItem icon="copy" disabled={!hasTopic} onClick={act('copy')}>{t('workspace.copyId')}</MenuItem>
      {/* The main Bot always stays at hand. */}
      {!bot?.isMain && (
        <>
          <hr />
          <MenuItem icon="hide" onClick={act('hide')}>{t('workspace.hide')}</MenuItem>
          {(bot ?? group) && <MenuItem icon="archive" danger onClick={act('archive')}>{t(bot ? 'workspace.archiveBot' : 'group.archive')}</MenuItem>}
        </>
      )}
    </ContextMenu>
  )
}
