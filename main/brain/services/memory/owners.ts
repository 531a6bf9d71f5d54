import type { Bot } from '#contract/bots/bot.ts'
import type { MemoryOwner, MemoryScope } from '#contract/memory/memory.ts'

import type { Brain } from '../../brain.ts'
import { topicFolders } from '../workplace/selectedFolders.ts'

export const person: MemoryOwner = { scope: 'user', ownerId: 'user' }

export const isSameOwner = (one: Partial<MemoryOwner>, other: Partial<MemoryOwner>): boolean => one.scope === other.scope && one.ownerId === other.ownerId

/** The folder that a topic is about: the one that was chosen for it, also while the Bot works in a copy. None is its own. */
function projectFolder(brain: Brain, botId: string, topicId: string): string | undefined {
  const primary = topicFolders(brain, botId, topicId).find(({ role }) => role === 'primary')
  if (!primary || primary.id === 'home') return undefined
  const copy = brain.store.managedWorktrees.bound(topicId)
  return copy?.path === primary.path ? copy.sourcePath : primary.path
}

/** Whose memories a Bot reads and writes in a topic. */
export function ownersIn(brain: Brain, { id: botId }: Pick<Bot, 'id'>, topicId: string): MemoryOwner[] {
  const { topics, memories } = brain.store
  const groupId = topics.get(topicId)?.groupId
  const folder = projectFolder(brain, botId, topicId)
  const projectId = folder && memories.projectId(folder)
  return [
    person,
    { scope: 'bot', ownerId: botId },
    ...(groupId ? [{ scope: 'group' as const, ownerId: groupId }] : []),
    ...(projectId ? [{ scope: 'project' as const, ownerId: projectId }] : []),
  ]
}

/** Where something new belongs; nothing when the topic has no group or no folder. */
export function ownerFor(brain: Brain, bot: Pick<Bot, 'id'>, topicId: string, scope: MemoryScope): MemoryOwner | undefined {
  const known = ownersIn(brain, bot, topicId).find((owner) => owner.scope === scope)
  if (known || scope !== 'project') return known
  const folder = projectFolder(brain, bot.id, topicId)
  return folder === undefined ? undefined : { scope, ownerId: brain.store.memories.addProject(folder) }
}
