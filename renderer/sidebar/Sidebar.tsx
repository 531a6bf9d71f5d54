import { type ReactNode, useMemo } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { snapshotEntry } from '../common/snapshotEntry.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { CachedGroupAvatar } from '../kit/CachedAvatar.tsx'
import { useTexts } from '../kit/texts.ts'
import { SidebarView } from './SidebarView.tsx'

export interface SidebarProps {
  /** The key of the conversation on the screen. */
  current?: string | undefined
  onOpen: (key: string) => void
  foot: ReactNode
}

export function Sidebar({ current, onOpen, foot }: SidebarProps) {
  const { peer } = useRpc()
  const { language, t } = useTexts()
  const { loading, bots, groups, entries, sections, summaries } = useWorkspace((workspace) => workspace)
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
