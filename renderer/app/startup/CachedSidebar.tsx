/*
 * Draws the sidebar from a saved snapshot instead of live data, by filling the slots of
 * `SidebarView` with the same rows, search field and places that belong to the sidebar. The
 * snapshot comes in as props and is only read here. The buttons get no handlers from this
 * component.
 */
import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'
import type { Language } from '#contract/text/language.ts'

import type { StartupTranslator } from '../../base/startup/labels.ts'
import { IconButton } from '../../kit/Button.tsx'
import { CachedAvatar, CachedGroupAvatar } from '../../kit/CachedAvatar.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { ConversationRow } from '../../sidebar/ConversationRow.tsx'
import { Places } from '../../sidebar/Places.tsx'
import { SearchField } from '../../sidebar/SearchField.tsx'
import { SidebarView } from '../../sidebar/SidebarView.tsx'
import { AppMenuButton } from '../AppMenuButton.tsx'
import { sidebarPlaces } from '../sidebarPlaces.ts'

export interface CachedSidebarProps {
  snapshot: StartupSnapshot
  language: Language
  t: StartupTranslator
}

export function CachedSidebar({ snapshot, language, t }: CachedSidebarProps) {
  // A snapshot may come without sections, and the view then gets an empty list.
  const { entries, sections = [], inboxCount, conversation } = snapshot
  // Stays undefined without a conversation, so that no row is selected.
  const current = conversation && sidebarKeyOf(conversation)
  return (
    <SidebarView
      entries={entries}
      sections={sections}
      t={t}
      create={<IconButton variant="ghost" label={t('workspace.new')}><Icon name="plus" size={18} /></IconButton>}
      tools={
        <>
          <SearchField t={t} />
          <Places names={sidebarPlaces} inboxCount={inboxCount} t={t} />
        </>
      }
      row={(entry) => (
        <ConversationRow entry={entry} selected={entry.key === current} language={language} t={t} avatar={avatarOf(entry)} />
      )}
      foot={<AppMenuButton t={t} />}
    />
  )
}

/**
 * The key's prefix decides, not the presence of members: `group:3` gets the group avatar, `dm:2` a
 * single one. Being a `const`, it is ready only because rows are drawn after the module has
 * loaded.
 */
const avatarOf = ({ key, avatar, members, memberCount }: StartupSnapshot['entries'][number]) =>
  key.startsWith('group:') ? <CachedGroupAvatar members={members} memberCount={memberCount} /> : <CachedAvatar look={avatar} size={44} label="" />
