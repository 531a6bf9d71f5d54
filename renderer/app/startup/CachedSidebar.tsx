import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import type { Language } from '#contract/text/language.ts'

import type { StartupTranslator } from '../../base/startup/labels.ts'
import { CachedAvatar, CachedGroupAvatar } from '../../kit/CachedAvatar.tsx'
import { SidebarView } from '../../sidebar/SidebarView.tsx'
import { AppMenuButton } from '../AppMenuButton.tsx'

export interface CachedSidebarProps {
  snapshot: StartupSnapshot
  language: Language
  t: StartupTranslator
}

export function CachedSidebar({ snapshot, language, t }: CachedSidebarProps) {
  const { entries, sections = [], conversation } = snapshot
  const current = conversation && (conversation.groupId === undefined ? `dm:${conversation.botId}` : `group:${conversation.groupId}`)
  return (
    <SidebarView
      entries={entries}
      sections={sections}
      current={current}
      language={language}
      t={t}
      avatar={({ key, avatar, members, memberCount }) =>
        key.startsWith('group:') ? <CachedGroupAvatar members={members} memberCount={memberCount} /> : <CachedAvatar look={avatar} size={44} label="" />
      }
      foot={<AppMenuButton t={t} />}
    />
  )
}
