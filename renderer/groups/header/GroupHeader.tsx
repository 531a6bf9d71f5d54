/*
 * Fills the shared chat header with what a group has: its avatars, its topic, its folders, the
 * model of the topic and the approval control. The topic on the screen comes from the chat's
 * store, while `group.conversationId` is the group's current one, and the two differ when an
 * earlier topic is open. That comparison, with `isHistory` and `readOnly`, decides which controls
 * appear. Changes leave as calls to the peer or as navigation; the header keeps no state of its
 * own.
 */
import { type ReactNode, useMemo } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import type { WorkState } from '../../base/workState.ts'
import { ChatHeader } from '../../chat/ChatHeader.tsx'
import { AutoApproveControl } from '../../chat/controls/AutoApproveControl.tsx'
import { ModelOverrideControl } from '../../chat/controls/ModelOverrideControl.tsx'
import type { Chat } from '../../chat/session/useChat.ts'
import { topicsOfGroup } from '../../common/topicOwner.ts'
import type { Catalog } from '../../common/useCatalog.ts'
import { useTopicArchive } from '../../common/useTopicArchive.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import type { GroupPanelHandle } from '../panel/useGroupPanel.ts'
import type { GroupController } from '../session/groupSession.ts'
import { GroupTopicMenu } from './GroupTopicMenu.tsx'

export interface GroupHeaderProps {
  group: Group
  members: readonly Bot[]
  /**
   * Only its `source` is used here, to follow the topic's id and whether it has messages.
   */
  chat: Chat<GroupController>
  /**
   * Undefined shows as idle and 'waiting' as itself; any other state shows as working.
   */
  work: WorkState | undefined
  panel: GroupPanelHandle
  catalog: Catalog
  /** An earlier topic that is only looked at. */
  isHistory: boolean
  /**
   * Takes away the controls for the model and for automatic approval; the topic menu stays.
   */
  readOnly: boolean
  /** Names the folders of the topic. */
  folders: ReactNode
  /** What can be opened beside the conversation. */
  children?: ReactNode
}

/** What a group's conversation has in its header. */
export function GroupHeader({ group, members, chat: { source }, work, panel, catalog, isHistory, readOnly, folders, children }: GroupHeaderProps) {
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  // The memo keeps the same owner object until the group's id changes, so the hook does not get a
  // new one on every render.
  const { busy: isArchiving, error: archiveError, archive } = useTopicArchive(useMemo(() => topicsOfGroup(group.id), [group.id]))
  const { conversationId, isEmpty } = useStore(source, (state) => ({ conversationId: state.conversationId, isEmpty: state.messages.length === 0 }))
  // Undefined when the coordinator is not among the given members, which also hides the model
  // control.
  const coordinator = members.find(({ id }) => id === group.coordinatorBotId)
  // The override is read from the group and saved under its current topic, so the control must not
  // appear over another one: with an earlier topic open the ids differ and it is left out. It also
  // needs a coordinator that is not of the kind 'agent', and at least one model to choose.
  const canChangeModel = !readOnly && conversationId === group.conversationId && coordinator !== undefined && coordinator.kind !== 'agent' && catalog.models.length > 0
  // Both controls have a conversation's id as their key, so a change of topic mounts them anew and
  // no state of one topic is carried into the next. An empty topic gets no `onArchive`, and no
  // button for a new topic either. A new topic gets a random draft id, which makes each one
  // distinct from the last.
  return (
    <ChatHeader
      name={group.name}
      state={work === 'waiting' ? 'waiting' : work ? 'working' : 'idle'}
      avatar={<GroupAvatar size={36}>{members.map((bot) => <BotAvatar key={bot.id} bot={bot} label="" />)}</GroupAvatar>}
      panelId="group-panel"
      panelOpen={panel.isOpen}
      isDisabled={false}
      onProfile={panel.toggle}
      details={[
        { key: 'topic', content: <GroupTopicMenu group={group} conversationId={conversationId} isHistory={isHistory} isEmpty={isEmpty} /> },
        ...(isHistory ? [] : [{ key: 'folders', content: folders }]),
        ...(canChangeModel
          ? [{
              key: 'model',
              content: (
                <ModelOverrideControl
                  key={group.conversationId}
                  kind="topic"
                  models={catalog.models}
                  override={group.topicModelOverride}
                  disabled={!peer}
                  save={(override) => requirePeer(peer).call('chat.topicModel.set', { conversationId: group.conversationId, override })}
                />
              ),
            }]
          : []),
      ]}
      canBeginTopic={!isEmpty}
      onNewTopic={() => navigate({ name: 'chat', groupId: group.id, draftId: crypto.randomUUID() })}
    >
      {children}
      {conversationId !== undefined && !readOnly && (
        <AutoApproveControl
          key={conversationId}
          conversationId={conversationId}
          isGroup
          onArchive={isEmpty ? undefined : () => archive(conversationId)}
          isArchiving={isArchiving}
          archiveError={archiveError}
        />
      )}
    </ChatHeader>
  )
}
