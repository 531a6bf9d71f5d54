/*
 * Resolves a conversation to the folder, repository and topic that its working copies are made
 * from. The topic is looked up first, because the folder of a direct conversation depends on that
 * topic's selection. Nothing comes back without a Bot or folder, while a folder outside a
 * repository still gives a place.
 */
import type { ChangesTarget } from '#contract/changes/target.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { findRepository, type Repository } from '#platform/git/git.ts'
import type { WorktreeScope } from '#store/worktrees/managedWorktreesRepo.ts'

import type { Brain } from '../../brain.ts'
import { botOf } from '../changes/botOf.ts'
import { selectedFolders } from '../workplace/selectedFolders.ts'

/** What a conversation's working copies are made of. */
export interface WorktreePlace {
  readonly botId: string
  /** The topic that can be given a working copy; nothing before the first one. */
  readonly topicId: string | undefined
  /** The folder that the person chose for the conversation, whether or not it works there now. */
  readonly folder: string
  readonly repository: Repository | undefined
  readonly scope: WorktreeScope
}

export async function openPlace(brain: Brain, target: ChangesTarget): Promise<WorktreePlace | undefined> {
  const { store } = brain
  const botId = botOf(brain, target)
  const groupId = target.conversationKey.startsWith('group:') ? target.conversationKey.slice('group:'.length) : undefined
  if (botId === undefined) return undefined
  // Without a topicId a direct conversation means the Bot's current topic, and without that its
  // initial folder selection.
  const topic = groupId !== undefined ? store.topics.forGroup(groupId) : target.topicId === undefined ? store.topics.currentDmIfPresent(botId) : store.topics.get(target.topicId)
  // A topicId comes from the caller and may name another Bot's topic.
  if (groupId === undefined && topic && topic.botId !== botId) return undefined
  const folder = groupId === undefined
    ? selectedFolders(brain, botId, topic ? store.topicFolders.selection(topic.id) : store.topicFolders.initial(botId))[0]
    : store.groupFolders.list(groupId).find(({ role, location }) => role === 'primary' && location === undefined)
  if (!folder) return undefined
  const repository = await unlessMissing(findRepository(await realTarget(folder.path)))
  // Only groups add their topic, so a Bot's direct topics on the same folder share one scope.
  const scope = { botId, sourcePath: folder.path, ...(groupId !== undefined && topic && { groupId, topicId: topic.id }) }
  return { botId, topicId: topic?.id, folder: folder.path, repository, scope }
}
