import type { Page } from '#contract/common/page.ts'
import type { Group, GroupPatch, GroupWorkplace } from '#contract/groups/group.ts'

import type { RemovedFiles } from '../topics/deleteConversations.ts'

export interface NewGroup {
  name: string
  botIds: string[]
  coordinatorBotId?: string
  announcement?: string
  autoRoundLimit?: number
  externalAgentStepContext?: boolean
  workplace?: GroupWorkplace
}

/** Groups with their members, settings and main topic. */
export interface GroupsRepo {
  get(id: string): Group | undefined
  /** The latest active first, by the update of the main topic. */
  list(page?: Page & { query?: string; archived?: boolean }): Group[]
  forBot(botId: string, page?: Page): Group[]
  idsForBot(botId: string): string[]
  /** 50 at a time, after an id. */
  conversationIds(groupId: string, after?: string): string[]
  create(group: NewGroup): Group
  update(id: string, patch: GroupPatch): Group | undefined
  /** Either way the group is paused afterwards. */
  setArchived(id: string, archived: boolean): Group
  addMember(id: string, botId: string): Group
  removeMember(id: string, botId: string): Group
  remove(id: string): RemovedFiles
}
