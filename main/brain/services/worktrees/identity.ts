/*
 * Takes a folder's path with its device and inode numbers, so that another folder put at the same
 * path can be told from the one recorded.
 */
import { lstat } from 'node:fs/promises'

import type { Repository } from '#platform/git/git.ts'
import type { ManagedIdentity } from '#store/base/managedIdentity.ts'
import type { WorktreeIdentity } from '#store/worktrees/worktreeRow.ts'

export async function identityOf(path: string): Promise<ManagedIdentity> {
  // Inode numbers can exceed 2^53 and would lose digits without bigint. A symbolic link is
  // identified itself, not what it leads to.
  const { dev, ino } = await lstat(path, { bigint: true })
  return { path, device: String(dev), inode: String(ino) }
}

export async function worktreeIdentity({ folder, gitFolder, commonFolder }: Repository): Promise<WorktreeIdentity> {
  const [root, git, common] = await Promise.all([folder, gitFolder, commonFolder].map(identityOf))
  if (!root || !git || !common) throw new TypeError('Three folders have three identities')
  return { root, git, common }
}

export const isSame = (one: ManagedIdentity, other: ManagedIdentity): boolean =>
  one.path === other.path && one.device === other.device && one.inode === other.inode
