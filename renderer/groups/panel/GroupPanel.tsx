import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group, GroupPatch } from '#contract/groups/group.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspaceSource } from '../../base/workspace.ts'
import { callErrorText } from '../../common/failureText.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { IconButton } from '../../kit/Button.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { InlineField } from '../../profile/InlineField.tsx'
import frame from '../../sidePane/PanelFrame.module.css'
import { PanelFrame } from '../../sidePane/PanelFrame.tsx'
import { ArchiveDialog } from '../../sidebar/dialogs/ArchiveDialog.tsx'
import { GroupMembers } from './GroupMembers.tsx'

export interface GroupPanelProps {
  group: Group
  members: readonly Bot[]
  close: () => void
}

const tabs = ['details'] as const

/** What a group is and who is in it, to be changed beside its conversation. */
export function GroupPanel({ group, members, close }: GroupPanelProps) {
  const t = useT()
  const { peer } = useRpc()
  const [isArchiving, setArchiving] = useState(false)
  const { refresh } = useWorkspaceSource()
  const { id: groupId, name, announcement, coordinatorBotId } = group
  const save = async (patch: GroupPatch): Promise<string | undefined> => {
    try {
      await requirePeer(peer).call('groups.update', { groupId, ...patch })
    } catch (failure) {
      return callErrorText(failure, t)
    }
    // The window shows the group as the workspace knows it.
    await refresh()
    return undefined
  }
  const coordinator = members.find(({ id }) => id === coordinatorBotId)
  return (
    <PanelFrame
      id="group-panel"
      label={t('group.panel')}
      tone="teal"
      close={close}
      tabs={tabs.map((value) => ({ value, label: t(`panel.${value}`) }))}
      tab="details"
      changeTab={() => {}}
      menu={
        <IconButton variant="ghost" label={t('group.archive')} title={t('group.archive')} onClick={() => setArchiving(true)}><Icon name="archive" size={16} /></IconButton>
      }
      header={
        <>
          <span className={frame['group']}><GroupAvatar size={72}>{members.map((bot) => <BotAvatar key={bot.id} bot={bot} label="" />)}</GroupAvatar></span>
          <InlineField hideLabel required label={t('workspace.name')} value={name} maxLength={200} className={frame['name']} save={(next) => save({ name: next })} />
          <p className={frame['about']}>{t('group.memberCount', { count: group.members.length, name: coordinator?.name ?? t('group.member') })}</p>
        </>
      }
    >
      <GroupMembers key={groupId} group={group} members={members} />
      <InlineField
        framed
        multiline
        label={t('group.announcement')}
        placeholder={t('group.addAnnouncement')}
        value={announcement}
        maxLength={8000}
        save={(next) => save({ announcement: next })}
      />
      {isArchiving && <ArchiveDialog target={{ groupId, name }} close={() => setArchiving(false)} />}
    </PanelFrame>
  )
}
