/*
 * Gathers what the messages of a group need into one `MessageScene`: the members by id, the names
 * for mentions, the footer and the ways to the settings.
 */
import { useMemo } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import { useNavigation } from '../base/navigation.ts'
import type { MessageScene } from '../messages/scene.ts'
import { GroupFooter } from './conversation/GroupFooter.tsx'

export interface GroupSceneOptions extends Pick<MessageScene, 'conversationId' | 'live'> {
  group: Group
  members: readonly Bot[]
  /** Always the same function. */
  openFolders: () => void
}

/** What all messages of a group share. */
export function useGroupScene({ group: { id: groupId, name, coordinatorBotId }, members, conversationId, live, openFolders }: GroupSceneOptions): MessageScene {
  const { openSettings } = useNavigation()
  // The scene stays the same object until a dependency changes. `members` and `openFolders` are
  // compared by reference, so a new array or function at each render would make a new scene each
  // time.
  return useMemo(() => {
    // Also serves as `openCredentials`: both lead to the settings of the models.
    const openModels = (): void => openSettings('models')
    return {
      botId: coordinatorBotId,
      name,
      conversationId,
      groupId,
      members: new Map(members.map((member) => [member.id, member])),
      mentionNames: members.map((member) => member.name),
      live,
      Footer: GroupFooter,
      // The work of a group is tried again where its tasks are.
      retry: () => {},
      openModels,
      openCredentials: openModels,
      openFolders,
    }
  }, [coordinatorBotId, name, conversationId, groupId, members, live, openSettings, openFolders])
}
