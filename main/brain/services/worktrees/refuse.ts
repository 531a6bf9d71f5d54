/*
 * Turns the reasons for refusing work on a copy into RPC errors that carry the reason as their
 * message.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

export type WorktreeRefusal =
  | 'worktree_stale' | 'worktree_allocation_stale' | 'worktree_dirty' | 'worktree_unavailable' | 'worktree_integrated_cleanup_pending'
  | 'managed_background_running' | 'changes_busy'

export function refuseWorktree(reason: WorktreeRefusal): never {
  throw new RpcError(reason === 'changes_busy' ? RpcErrorCodes.busy : RpcErrorCodes.invalidParams, reason)
}

/** The store says in the same words why it changed nothing. */
export function withReason<Result>(work: () => Result): Result {
  try {
    return work()
  } catch (error) {
    // The whole message has to match; any other error, such as a full disk, is passed on as it is.
    const reason = (['worktree_stale', 'worktree_allocation_stale'] as const).find((each) => error instanceof Error && error.message === each)
    if (reason) return refuseWorktree(reason)
    throw error
  }
}
