import { basename } from 'node:path'

import type { ChangesTarget } from '#contract/changes/target.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import type { Brain } from '../../brain.ts'
import { groupFolders, type SelectedFolder, selectedFolders, topicFolders } from './selectedFolders.ts'

/** A folder of a conversation, as pages name it. */
export interface TargetRoot extends SelectedFolder {
  readonly name: string
  /** Real, with all links resolved. */
  readonly path: string
  /** A working copy that the program made itself. */
  readonly kind?: 'worktree'
}

/** The folders on this computer that a conversation works in, the main one first. */
export async function targetRoots(brain: Brain, target: Pick<ChangesTarget, 'conversationKey' | 'topicId'>): Promise<TargetRoot[]> {
  const roots = target.conversationKey.startsWith('group:') ? groupRoots(brain, target.conversationKey.slice(6), target.topicId) : topicRoots(brain, target)
  return Promise.all(roots.map(async ({ path, ...root }) => {
    const real = await realTarget(path)
    return { ...root, path: real, name: basename(real) || real }
  }))
}

export async function targetRoot(brain: Brain, target: ChangesTarget): Promise<TargetRoot> {
  return rootIn(await targetRoots(brain, target), target.rootId)
}

/** The one that a request is about: the main one, if no other is named. */
export function rootIn(roots: readonly TargetRoot[], rootId: string | undefined): TargetRoot {
  const root = rootId === undefined ? roots[0] : roots.find(({ id }) => id === rootId)
  if (!root) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_folder')
  return root
}

function groupRoots(brain: Brain, groupId: string, topicId: string | undefined): SelectedFolder[] {
  const group = brain.store.groups.get(groupId)
  if (!group) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
  return groupFolders(brain, group, topicId)
}

function topicRoots(brain: Brain, { conversationKey, topicId }: Pick<ChangesTarget, 'conversationKey' | 'topicId'>): SelectedFolder[] {
  const { store } = brain
  const botId = conversationKey.slice('dm:'.length)
  const topic = topicId === undefined ? store.topics.currentDmIfPresent(botId) : store.topics.get(topicId)
  if (topic && topic.botId !== botId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
  return topic ? topicFolders(brain, botId, topic.id) : selectedFolders(brain, botId, store.topicFolders.initial(botId))
}
