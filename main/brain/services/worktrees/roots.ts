import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'

import type { ChangesTarget } from '#contract/changes/target.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { findRepository } from '#platform/git/git.ts'
import { listWorkTrees } from '#platform/git/workTrees.ts'

import type { Brain } from '../../brain.ts'
import type { TargetRoot } from '../workplace/target.ts'
import { folderId } from './folderId.ts'
import { openPlace } from './place.ts'

const MAX_ROOTS = 50

/** The other working copies of the conversation's repository, which can be looked at as its own folders can. */
export async function worktreeRoots(brain: Brain, target: ChangesTarget, signal: AbortSignal): Promise<TargetRoot[]> {
  const place = await openPlace(brain, target)
  const { repository } = place ?? {}
  if (!place || !repository) return []
  const managed = new Map(brain.store.managedWorktrees.project(repository.commonFolder).map((record) => [record.path, record]))
  const visible = new Set(brain.store.managedWorktrees.listForScope(place.scope, MAX_ROOTS).map(({ id }) => id))
  // Most repositories have none but their own, and Git needn't be asked.
  const hasOthers = await unlessMissing(stat(join(repository.commonFolder, 'worktrees')))
  const own = [{ folder: repository.folder, isMissing: false }]
  const trees = (hasOthers ? await listWorkTrees(repository, signal).catch(() => own) : own).filter(({ isMissing }) => !isMissing).slice(0, MAX_ROOTS)
  const roots = await Promise.all(trees.map(async ({ folder: path }): Promise<TargetRoot | undefined> => {
    const record = managed.get(path)
    if (record && !visible.has(record.id)) return undefined
    // The repository may name any folder as its own; only the folder itself can say that it is.
    const found = await unlessMissing(findRepository(path))
    if (found?.folder !== path || found.commonFolder !== repository.commonFolder) return undefined
    return record
      ? { id: record.id, name: record.branch, path, role: 'writable', kind: 'worktree' }
      : { id: folderId(path), name: basename(path), path, role: 'readonly' }
  }))
  return roots.filter((root) => root !== undefined)
}
