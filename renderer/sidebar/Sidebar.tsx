import { type ReactNode, useMemo } from 'react'

import { BotAvatar } from '../kit/Avatar.tsx'
import { CachedGroupAvatar } from '../kit/CachedAvatar.tsx'
import { useRpc } from '../shell/rpc.ts'
import { useSettings } from '../shell/settings.ts'
import { snapshotEntry } from '../startup/snapshotEntry.ts'
import { SidebarView } from './SidebarView.tsx'
import { useWorkspace } from './workspace.ts'

export interface SidebarProps {
  /** The key of the conversation on the screen. */
  current?: string | undefined
  onOpen: (key: string) => void
  foot: ReactNode
}

export function Sidebar({ current, onOpen, foot }: SidebarProps) {
  const { peer } = useRpc()
  const { language, t } = useSettings()
  const { loading, bots, groups, entries, sections, summaries } = useWorkspace()
  const botsById = useMemo(() => new Map(bots.map((bot) => [bot.id, bot])), [bots])
  const groupsById = useMemo(() => new Map(groups.map((group) => [group.id, group])), [groups])
  const rows = useMemo(
    () => entries.map((entry) => snapshotEntry(entry, botsById, groupsById, summaries.get(entry.conversationKey), t)),
    [entries, botsById, groupsById, summaries, t],
  )
  if (loading) return <div />
  return (
    <SidebarView
      entries={rows}
      sections={sections}
      current={current}
      language={language}
      t={t}
      avatar={({ key, members, memberCount }) =>
        members ? <CachedGroupAvatar members={members} memberCount={memberCount} /> : <BotAvatar bot={botsById.get(key.slice('dm:'.length))} size={44} label="" />
      }
      onOpen={onOpen}
      onToggle={({ id, collapsed }) => void peer?.call('sidebar.groups.update', { id, collapsed: !collapsed }).catch(() => {})}
      foot={foot}
    />
  )
}
