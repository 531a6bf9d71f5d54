import { relative } from 'node:path'

import type { ChangesTarget } from '#contract/changes/target.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { findRepository, type GitOptions, type Repository } from '#platform/git/git.ts'
import { operationIn } from '#platform/git/head.ts'
import { isSelfContained } from '#platform/git/layout.ts'

import type { Brain } from '../../brain.ts'
import { services as workplaceOf } from '../workplace/index.ts'
import { type TargetRoot, targetRoots, rootIn } from '../workplace/target.ts'
import { worktreeRoots } from '../worktrees/roots.ts'
import { refuse } from './refuse.ts'

/** A folder of a conversation, with the repository around it. */
export interface Checkout {
  readonly root: TargetRoot
  readonly roots: readonly TargetRoot[]
  readonly repository: Repository | undefined
  /** Where the folder lies in a repository that begins above it, with "/" between the parts. */
  readonly subdirectory: string | undefined
}

export interface RepositoryCheckout extends Checkout {
  readonly repository: Repository
}

export async function openCheckout(brain: Brain, target: ChangesTarget): Promise<Checkout> {
  const [own, copies] = await Promise.all([targetRoots(brain, target), worktreeRoots(brain, target, brain.stopping)])
  const copyAt = new Map(copies.map((copy) => [copy.path, copy]))
  const chosen = own.map((root) => ({ ...root, ...(copyAt.get(root.path)?.kind && { kind: 'worktree' as const }) }))
  const roots = [...chosen, ...copies.filter(({ path }) => !own.some((root) => root.path === path))]
  // A folder of the conversation may be named as the working copy that it also is.
  const named = copies.find(({ id }) => id === target.rootId)
  const root = named ? { ...named, ...roots.find(({ path }) => path === named.path), id: named.id } : rootIn(roots, target.rootId)
  // A Bot's own folder may not be there yet.
  const repository = await unlessMissing(findRepository(root.path))
  const subdirectory = repository && (relative(repository.folder, root.path).replaceAll('\\', '/') || undefined)
  return { root, roots, repository, subdirectory }
}

export async function openRepository(brain: Brain, target: ChangesTarget): Promise<RepositoryCheckout> {
  const { repository, ...checkout } = await openCheckout(brain, target)
  return repository ? { ...checkout, repository } : refuse('changes_not_repo')
}

export const gitIn = ({ root }: Pick<Checkout, 'root'>, signal: AbortSignal): GitOptions => ({ cwd: root.path, signal })

/** Why nobody may change the folder's files and history from here. */
export async function whyReadOnly({ root, repository, subdirectory }: RepositoryCheckout) {
  if (root.role === 'readonly') return 'readonly_root'
  if (subdirectory !== undefined) return 'repo_above_folder'
  if (!(await isSelfContained(repository))) return 'repo_layout'
  return (await operationIn(repository)) ? 'operation_in_progress' : null
}

const REFUSALS = {
  readonly_root: 'changes_readonly_root', repo_above_folder: 'changes_repo_above_folder', repo_layout: 'changes_write_failed',
  operation_in_progress: 'changes_operation_in_progress',
} as const

/** The same, for a change that is about to be made. */
export async function openWritable(brain: Brain, target: ChangesTarget): Promise<RepositoryCheckout> {
  const checkout = await openRepository(brain, target)
  const reason = await whyReadOnly(checkout)
  if (reason) refuse(REFUSALS[reason])
  if (await workplaceOf(brain).isBusy(checkout.root.path)) refuse('changes_busy')
  return checkout
}
