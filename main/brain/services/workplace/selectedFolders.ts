import { join } from 'node:path'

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

/** The main folder first; those of other devices are left out. */
export function selectedFolders({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>, botId: string, { primary, writable = [], readonly }: FolderSelection): SelectedFolder[] {
  const paths = folderPaths(store, [primary, ...writable, ...readonly]).set('home', homeFolder(dataDir, botId))
  const inRole = (role: SelectedFolder['role'], ids: readonly string[]): SelectedFolder[] => ids.flatMap((id) => {
    const path = paths.get(id)
    return path === undefined ? [] : [{ id, path, role }]
  })
  return [...inRole('primary', [primary]), ...inRole('writable', writable), ...inRole('readonly', readonly)]
}

/** Where a topic works: in its managed working copy instead of the folder that this was made from, if it was given one. */
export function topicFolders(brain: Pick<Brain, 'store' | 'dataDir'>, botId: string, topicId: string): SelectedFolder[] {
  const folders = selectedFolders(brain, botId, brain.store.topicFolders.selection(topicId))
  const copy = brain.store.managedWorktrees.bound(topicId)
  return copy ? folders.map((folder) => (folder.path === copy.sourcePath ? { ...folder, path: copy.path } : folder)) : folders
}
