/*
 * Shows a group's details, topics and memory in tabs beside the conversation, under a header with
 * its avatars and name. The name and the announcement are edited in place and share `save`, which
 * updates the group through the peer and then refreshes the workspace. Members, settings, limits
 * and connections have components of their own, which get the group or its id. The chosen tab is
 * the only state kept here.
 */
import { useMemo, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group, GroupPatch } from '#contract/groups/group.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspaceSource } from '../../base/workspace.ts'
import { callErrorText } from '../../common/failureText.ts'
import { topicsOfGroup } from '../../common/topicOwner.ts'
import { TargetConnections } from '../../connections/TargetConnections.tsx'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import { useT } from '../../kit/texts.ts'
import { MemoryScopeView } from '../../memory/MemoryScopeView.tsx'
import { InlineField } from '../../profile/InlineField.tsx'
import frame from '../../sidePane/PanelFrame.module.css'
import { PanelFrame } from '../../sidePane/PanelFrame.tsx'
import { Topics } from '../../sidebar/topics/Topics.tsx'
import { GroupLimits } from './GroupLimits.tsx'
import { GroupMembers } from './GroupMembers.tsx'
import { GroupMenu } from './GroupMenu.tsx'
import { GroupSettings } from './GroupSettings.tsx'

export interface GroupPanelProps {
  group: Group
  members: readonly Bot[]
  /** The topic on the screen; none while a new one begins. */
  conversationId: string | undefined
  close: () => void
}

/**
 * The order of the tabs. Each value also completes a text key, as 'topics' does in `panel.topics`,
 * and needs its own branch in the content below.
 */
const tabs = ['details', 'topics', 'memory'] as const

/** What a group is and who is in it, to be changed beside its conversation. */
export function GroupPanel({ group, members, conversationId, close }: GroupPanelProps) {
  const t = useT()
  const { peer } = useRpc()
  const { view } = useNavigation()
  // A link that asks for 'capabilities' is answered with the memory tab.
  const asksForMemory = view.name === 'chat' && view.groupPanel === 'capabilities'
  // This is read only when the panel mounts. A later change of the view leaves the tab as the
  // person chose it.
  const [tab, setTab] = useState<(typeof tabs)[number]>(asksForMemory ? 'memory' : 'details')
  const { refresh } = useWorkspaceSource()
  const { id: groupId, name, announcement, coordinatorBotId } = group
  // Keeps the same owner object for `Topics` until the group's id changes.
  const topics = useMemo(() => topicsOfGroup(groupId), [groupId])
  // Gives the field a text to show when the update failed, and undefined when it worked. The patch
  // names only what changes, so saving the name does not send the announcement.
  const save = async (patch: GroupPatch): Promise<string | undefined> => {
    try {
      // Stands inside the `try` so that an error from `requirePeer` becomes a text like one from
      // the call.
      await requirePeer(peer).call('groups.update', { groupId, ...patch })
    } catch (failure) {
      return callErrorText(failure, t)
    }
    // The window shows the group as the workspace knows it.
    await refresh()
    return undefined
  }
  // May be missing from `members`; the line with the member count then uses a general name.
  const coordinator = members.find(({ id }) => id === coordinatorBotId)
  // Only the chosen tab's content is mounted, so state inside it is lost when the tab changes. The
  // memory view has the group's id as its key and starts anew for another group.
  return (
    <PanelFrame
      id="group-panel"
      label={t('workspace.profile', { name })}
      tone="teal"
      close={close}
      tabs={tabs.map((value) => ({ value, label: t(`panel.${value}`) }))}
      tab={tab}
      changeTab={setTab}
      menu={<GroupMenu groupId={groupId} name={name} />}
      header={
        <>
          <span className={frame['group']}><GroupAvatar size={72}>{members.map((bot) => <BotAvatar key={bot.id} bot={bot} label="" />)}</GroupAvatar></span>
          <InlineField hideLabel required label={t('workspace.name')} value={name} maxLength={200} className={frame['name']} save={(next) => save({ name: next })} />
          <p className={frame['about']}>{t('group.memberCount', { count: group.members.length, name: coordinator?.name ?? t('group.member') })}</p>
        </>
      }
    >
      {tab === 'details' && (
        <>
          <GroupMembers group={group} members={members} />
          <GroupSettings group={group} members={members} />
          <InlineField
            framed
            multiline
            label={t('group.announcement')}
            placeholder={t('group.addAnnouncement')}
            value={announcement}
            maxLength={8000}
            save={(next) => save({ announcement: next })}
          />
          <GroupLimits groupId={groupId} />
          <TargetConnections target={{ kind: 'group', id: groupId }} />
        </>
      )}
      {tab === 'topics' && <Topics owner={topics} conversationId={conversationId} />}
      {tab === 'memory' && <MemoryScopeView key={groupId} owner={{ scope: 'group', ownerId: groupId }} />}
    </PanelFrame>
  )
}
