import { join } from 'node:path'

import type { Group } from '#contract/groups/group.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'
import { folderPaths } from '#store/topics/folderPaths.ts'

import type { Brain } from '../../brain.ts'

/** A folder of a selection: where it is on this computer, and what a topic may do there. */
export interface SelectedFolder {
  readonly id: string
  readonly path: string
  readonly role: 'primary' | 'writable' | 'readonly'
}

/** The Bot's own folder, which may not be there yet. */
export const homeFolder = (dataDir: string, botId: string): string => join(dataDir, 'bots', botId, 'home')

/** The own folder of a group, which may not be there yet. */
export const groupHomeFolder = (dataDir: string, groupId: string): string => join(dataDir, 'groups', groupId, 'home')

/** The main folder first; those of other devices are left out. */
export function selectedFolders({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>, botId: string, { primary, writable = [], readonly }: FolderSelection): SelectedFolder[] {
  const paths = folderPaths(store, [primary, ...writable, ...readonly]).set('home', homeFolder(dataDir, botId))
  const inRole = (role: SelectedFolder['role'], ids: readonly string[]): SelectedFolder[] => ids.flatMap((id) => {
    const path = paths.get(id)
    return path === undefined ? [] : [{ id, path, role }]
  })
  return [...inRole('primary', [primary]), ...inRole('writable', writable), ...inRole('readonly', readonly)]
}

/** Where a group works without a main folder: in a folder of one member, if it was told so, or in one of its own. */
export function groupHome({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>, { id: groupId, workplace }: Group): SelectedFolder | undefined {
  if (workplace.kind === 'coordinator') return { id: 'home', path: groupHomeFolder(dataDir, groupId), role: 'primary' }
  const { folderId, botId } = workplace
  const path = folderId === 'home' ? homeFolder(dataDir, botId) : folderPaths(store, [folderId]).get(folderId)
  return path === undefined ? undefined : { id: 'home', path, role: 'primary' }
}

/** What a group works in, the main folder first. All others are read only. */
export function groupFolders(brain: Pick<Brain, 'store' | 'dataDir'>, group: Group, topicId = group.conversationId): SelectedFolder[] {
  const { folders, primaryFolderId } = brain.store.groupTopics.folders(group.id, topicId)
  const shared = folders.filter(({ location }) => location === undefined)
  const main = shared.find(({ id }) => id === primaryFolderId)
  // One on another device can't be written to from here.
  if (primaryFolderId !== null && !main) return []
  const first = main ? { id: main.id, path: main.path, role: 'primary' as const } : groupHome(brain, group)
  const others = shared.flatMap(({ id, path }) => (path === first?.path ? [] : [{ id, path, role: 'readonly' as const }]))
  return first ? [first, ...others] : []
}

/** Where a topic works: in its managed working copy instead of the folder that this was made from, if it was given one. */
export function topicFolders(brain: Pick<Brain, 'store' | 'dataDir'>, botId: string, topicId: string): SelectedFolder[] {
  const place = brain.store.topics.inGroup(topicId)
  const group = place && brain.store.groups.get(place.groupId)
  const folders = group ? groupFolders(brain, group, place.topicId) : selectedFolders(brain, botId, brain.store.topicFolders.selection(topicId))
  const copy = brain.store.managedWorktrees.bound(topicId)
  return copy ? folders.map((folder) => (folder.path === copy.sourcePath ? { ...folder, path: copy.path } : folder)) : folders
}
