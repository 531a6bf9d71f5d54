/*
 * Builds the lists of working copies that clients see, from the store's records and from what Git
 * says now. One list covers the conversation's own managed copies and reads the status of each
 * ready one. The other starts from all trees of the repository and matches them to records by
 * path, which decides what can be done with each.
 */
import { basename } from 'node:path'

import type { ChangesTarget } from '#contract/changes/target.ts'
import { type ManagedWorktree, ManagedWorktreeSchema, type WorktreeView } from '#contract/changes/worktree.ts'
import { type GitStatus, gitStatus } from '#platform/git/status.ts'
import { listWorkTrees, type WorkTree } from '#platform/git/workTrees.ts'
import type { ListedWorktree } from '#store/worktrees/managedWorktreesRepo.ts'
import type { StoredWorktree } from '#store/worktrees/worktreeRow.ts'

import type { Brain } from '../../brain.ts'
import { uncommittedFiles } from '../changes/changedFiles.ts'
import { folderId } from './folderId.ts'
import { openPlace } from './place.ts'

/**
 * Also bounds how many copies viewWorktrees recognises as the conversation's own.
 */
export const MAX_OF_REPOSITORY = 100

/** The managed copies of the conversation's repository, newest first, with what only the folders themselves can tell. */
export async function listWorktrees(brain: Brain, target: ChangesTarget, limit: number, before: string | undefined): Promise<ManagedWorktree[]> {
  const place = await openPlace(brain, target)
  if (!place?.repository) return []
  const records = brain.store.managedWorktrees.listForScope(place.scope, limit, before)
  const look = async (cwd: string) => {
    const status = await gitStatus({ cwd, signal: brain.stopping })
    return { head: status.head, clean: !isChanged(status) }
  }
  // The source is read once for all records, and not at all when there are none.
  const source = records.length > 0 ? await look(place.repository.folder) : undefined
  return Promise.all(records.map(async (record) => {
    // A copy that can't be read loses its clean mark and shows the stored head; the other copies
    // are listed all the same.
    const copy = record.state === 'ready' ? await look(record.path).catch(() => undefined) : undefined
    return {
      ...shown(record), ...(copy && { head: copy.head ?? null, clean: copy.clean }),
      ...(source?.head !== undefined && { sourceHead: source.head, sourceClean: source.clean }),
    }
  }))
}

/** All copies as people see them: the folder's own first, then the managed ones. */
export async function viewWorktrees(brain: Brain, target: ChangesTarget, signal: AbortSignal): Promise<WorktreeView[]> {
  const place = await openPlace(brain, target)
  if (!place?.repository) return []
  const { managedWorktrees } = brain.store
  // The project's records include copies of other conversations. Those are shown too, but with
  // every capability switched off.
  const own = new Set(managedWorktrees.listForScope(place.scope, MAX_OF_REPOSITORY).map(({ id }) => id))
  const records = managedWorktrees.project(place.repository.commonFolder)
  const trees = await listWorkTrees(place.repository, signal)
  const byPath = new Map(trees.map((tree) => [tree.folder, tree]))
  const paths = new Set(records.map(({ path }) => path))
  // Git lists the main working tree first, so only trees[0] is marked as main.
  const [main, ...others] = trees.filter(({ folder }) => !paths.has(folder)).map((tree) => plainView(tree, tree === trees[0]))
  return [...(main ? [main] : []), ...records.map((record) => managedView(record, byPath.get(record.path), own.has(record.id))), ...others]
}

/**
 * Decides both what refuses a merge or removal and what is shown as clean, so that the two agree.
 */
export const isChanged = ({ files }: GitStatus): boolean => uncommittedFiles(files, undefined).length > 0

/** Without what only the store needs. */
export const shown = (record: StoredWorktree): ManagedWorktree => ManagedWorktreeSchema.strip().parse(record)

const nothing = { review: false, integrate: false, remove: false }

/**
 * Folders without a record can be looked at and nothing more, and not even that when they are
 * missing.
 */
const plainView = ({ folder, branch, head, isLocked, isMissing }: WorkTree, isMain: boolean): WorktreeView => ({
  rootId: folderId(folder), path: folder, name: basename(folder), branch: branch ?? null, head: head ?? null, locked: isLocked, prunable: isMissing,
  ...(isMain && { isMain }), capabilities: { ...nothing, view: !isMissing },
})

/**
 * Git's branch and head win over the stored ones. With no tree in Git's list the stored values are
 * shown, the copy counts as prunable, and only recover can be on offer, in the states interrupted
 * and conflict.
 */
function managedView(record: ListedWorktree, tree: WorkTree | undefined, isOwn: boolean): WorktreeView {
  const { id, path, branch, head, state, groupId, sourceConversationId } = record
  const isReady = isOwn && state === 'ready' && tree !== undefined
  return {
    rootId: id, path, name: branch, branch: tree?.branch ?? branch, head: tree?.head ?? head, locked: tree?.isLocked ?? false, prunable: tree?.isMissing ?? true,
    managed: shown(record), ...(groupId !== undefined && { groupId }), ...(sourceConversationId !== undefined && { sourceConversationId }),
    capabilities: {
      view: isOwn && tree !== undefined && !tree.isMissing, review: isReady, integrate: isReady, remove: isReady,
      ...(isOwn && (state === 'interrupted' || state === 'conflict') && { recover: true }),
    },
  }
}
