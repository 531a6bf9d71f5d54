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

/** What a group works in: its main folder, or else where it was told to work, or a folder of its own. All others are read only. */
export function groupFolders({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>, { id: groupId, workplace, conversationId }: Group, topicId = conversationId): SelectedFolder[] {
  const { folders, primaryFolderId } = store.groupTopics.folders(groupId, topicId)
  const shared = folders.filter(({ location }) => location === undefined)
  const main = shared.find(({ id }) => id === primaryFolderId)
  // One on another device can't be written to from here.
  if (primaryFolderId !== null && !main) return []
  const { folderId, botId } = workplace.kind === 'folder' ? workplace : { folderId: 'home', botId: undefined }
  const usual = folderId !== 'home' ? folderPaths(store, [folderId]).get(folderId) : botId === undefined ? groupHomeFolder(dataDir, groupId) : homeFolder(dataDir, botId)
  const path = main ? main.path : usual
  const others = shared.flatMap((folder) => (folder.path === path ? [] : [{ id: folder.id, path: folder.path, role: 'readonly' as const }]))
  return path === undefined ? [] : [{ id: main?.id ?? 'home', path, role: 'primary' }, ...others]
}

/** Where a topic works: in its managed working copy instead of the folder that this was made from, if it was given one. */
export function topicFolders(brain: Pick<Brain, 'store' | 'dataDir'>, botId: string, topicId: string): SelectedFolder[] {
  const groupId = brain.store.topics.get(topicId)?.groupId
  const group = groupId ? brain.store.groups.get(groupId) : undefined
  const folders = group ? groupFolders(brain, group, topicId) : selectedFolders(brain, botId, brain.store.topicFolders.selection(topicId))
  const copy = brain.store.managedWorktrees.bound(topicId)
  return copy ? folders.map((folder) => (folder.path === copy.sourcePath ? { ...folder, path: copy.path } : folder)) : folders
}
