/*
 * Describes the records of managed worktrees and the calls that read and change them. A worktree
 * starts with `allocate`, whose id `create` then uses up; later changes go through `update` with
 * the version last read. Scopes are tied to worktrees by key, and Git operations are framed by
 * `intent` before and `settle` after.
 */
import type { ManagedWorktree, ManagedWorktreeState } from '#contract/changes/worktree.ts'

/**
 * Device and inode tell a folder from another one put at the same path later. As strings they stay
 * exact beyond 2^53.
 */
export interface FolderIdentity {
  path: string
  device: string
  inode: string
}
export interface WorktreeIdentity {
  root: FolderIdentity
  git: FolderIdentity
  common: FolderIdentity
}
export interface StoredWorktree extends ManagedWorktree {
  commonDir: string
  requestId: string
  sourceIdentity: FolderIdentity
  /**
   * Null as long as no folders have been recorded for the worktree, as when it is still being
   * created.
   */
  identity: WorktreeIdentity | null
}
export interface StoredAllocation {
  id: string
  botId: string
  scopeKey: string
  parentPath: string
  identity: FolderIdentity
  expiresAt: string
  /**
   * Null until `create` has used the allocation; then the id of the worktree made with it.
   */
  consumedBy: string | null
}
export interface WorktreeScope {
  botId: string
  sourcePath: string
  /**
   * Takes effect only together with `topicId`; with one of them missing, no task's worktree
   * matches.
   */
  groupId?: string
  topicId?: string
}

/** The records of managed worktrees. They grant nothing: callers check the folders on the disk. */
export interface ManagedWorktreesRepo {
  get(id: string): StoredWorktree | undefined
  request(requestId: string): StoredWorktree | undefined
  /**
   * Finds only a worktree in the state 'ready'.
   */
  byPath(path: string): StoredWorktree | undefined
  project(commonDir: string): (StoredWorktree & { groupId?: string; sourceConversationId?: string })[]
  taskOwned(id: string): boolean
  count(commonDir: string): number
  /** One more than the limit, so that the caller sees whether more follow. */
  list(botId: string, sourcePath: string, limit: number, before?: string): StoredWorktree[]
  views(scope: WorktreeScope, selectedId?: string): StoredWorktree[]
  listForScope(scope: WorktreeScope, limit: number, before?: string): StoredWorktree[]
  bind(scopeKey: string, botId: string, worktreeId: string, identity: WorktreeIdentity): void
  bindings(worktreeId: string): string[]
  unbind(scopeKey: string): void
  allocate(allocation: Omit<StoredAllocation, 'consumedBy'>): void
  allocation(id: string): StoredAllocation | undefined
  setAllocationIdentity(id: string, identity: FolderIdentity): void
  allocationForTree(worktreeId: string): StoredAllocation | undefined
  /** Uses up the allocation. */
  create(worktree: StoredWorktree, allocationId: string): void
  /**
   * Throws if the stored version isn't `expectedVersion`; otherwise the returned worktree has a
   * version one higher, which the next change must name.
   */
  update(
    id: string,
    expectedVersion: number,
    change: { state: ManagedWorktreeState; head: string | null; identity: WorktreeIdentity | null },
  ): StoredWorktree
  /** Written before a Git operation, which shows afterwards that it may have been cut off. */
  intent(operationId: string, worktreeId: string, kind: string, expected: unknown): void
  operation(id: string): { worktreeId: string; kind: string; state: string; expected: string; observed: string | null } | undefined
  settle(operationId: string, state: string, observed?: unknown): void
}
