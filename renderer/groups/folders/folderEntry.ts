import type { GroupFolder } from '#contract/groups/group.ts'

import type { FolderEntry, Runner } from '../../folders/model.ts'

/** What a picker shows of a folder; those of another computer name that, too. */
export function folderEntry({ id, name, displayPath, location }: Omit<GroupFolder, 'role'>, runners: readonly Runner[], anyRunner: string): FolderEntry {
  const runner = location && (runners.find((candidate) => candidate.id === location)?.name ?? anyRunner)
  return { id, name: runner ? `${runner} · ${name}` : name, path: displayPath, location }
}

/** The text of its name comes with the model. */
export const groupHome: FolderEntry = { id: 'home', name: '' }
