/*
 * Turns a failure into an RpcError whose message is one of a fixed set of reasons. refuse throws
 * it at once; orRefuse passes a promise's result through and hands an ExecError to refuse, while
 * other errors go on as they are.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { ExecError } from '#platform/base/execError.ts'

/** Pages tell by the message alone why nothing was done. */
export type Refusal =
  | 'changes_remote_unavailable' | 'changes_remote_unsupported' | 'changes_remote_no_upstream' | 'changes_remote_dirty' | 'changes_remote_auth'
  | 'changes_remote_rejected' | 'changes_remote_diverged' | 'changes_remote_network' | 'changes_ref_unavailable' | 'changes_ref_dirty'
  | 'changes_ref_exists' | 'changes_not_repo' | 'changes_readonly_root' | 'changes_operation_in_progress' | 'changes_busy' | 'changes_stale'
  | 'changes_author_missing' | 'changes_git_unavailable' | 'changes_write_failed' | 'changes_hunk_unsupported' | 'changes_office_unsupported'
  | 'changes_draft_unavailable' | 'changes_draft_invalid' | 'changes_repo_above_folder'

export function refuse(reason: Refusal, cause?: unknown): never {
  // The reasons other than 'changes_busy' share the code invalidParams, so the message has to tell
  // them apart.
  const error = new RpcError(reason === 'changes_busy' ? RpcErrorCodes.busy : RpcErrorCodes.invalidParams, reason)
  throw Object.assign(error, { cause })
}

/** What Git did not do, in words that pages know. */
export async function orRefuse<Result>(reason: Refusal, work: Promise<Result>): Promise<Result> {
  try {
    // Without await here, a rejection would go past the catch below.
    return await work
  } catch (error) {
    if (!(error instanceof ExecError)) throw error
    return refuse(error.code === 'git_unavailable' ? 'changes_git_unavailable' : reason, error)
  }
}
