import type { ReactNode } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import { useNavigation } from '../../base/navigation.ts'
import { useStore } from '../../base/stores/store.ts'
import type { WorkState } from '../../base/workState.ts'
import { ChatHeader } from '../../chat/ChatHeader.tsx'
import { AutoApproveControl } from '../../chat/controls/AutoApproveControl.tsx'
import type { Chat } from '../../chat/session/useChat.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import { useT } from '../../kit/texts.ts'
import type { GroupController } from '../session/groupSession.ts'

export interface GroupHeaderProps {
  group: Group
  members: readonly Bot[]
  chat: Chat<GroupController>
  work: WorkState | undefined
  /** What can be opened beside the conversation. */
  children?: ReactNode
}

/** What a group's conversation has in its header. */
export function GroupHeader({ group, members, chat: { source }, work, children }: GroupHeaderProps) {
  const t = useT()
  const { navigate } = useNavigation()
  const { conversationId, isEmpty } = useStore(source, (state) => ({ conversationId: state.conversationId, isEmpty: state.messages.length === 0 }))
  return (
    <ChatHeader
      name={group.name}
      state={work === 'waiting' ? 'waiting' : work ? 'working' : 'idle'}
      avatar={<GroupAvatar size={36}>{members.map((bot) => <BotAvatar key={bot.id} bot={bot} label="" />)}</GroupAvatar>}
      profileLabel={t('group.panel')}
      panelId="group-panel"
      panelOpen={false}
      isDisabled={false}
      onProfile={() => {}}
      details={[]}
      canBeginTopic={!isEmpty}
      onNewTopic={() => navigate({ name: 'chat', groupId: group.id, draftId: crypto.randomUUID() })}
    >
      {children}
      {conversationId !== undefined && <AutoApproveControl key={conversationId} conversationId={conversationId} isGroup />}
    </ChatHeader>
  )
}
