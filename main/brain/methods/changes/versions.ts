import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as checkpointsOf } from '../../services/checkpoints/index.ts'
import { pictureSide } from '../../services/checkpoints/pictureSide.ts'
import { defineMethods } from '../handlers.ts'

/** What became of one file, between the two versions that the scope names. */
export const methods = defineMethods((brain) => {
  const { turns } = checkpointsOf(brain)
  return {
    'changes.diff': ({ path, ...pair }, { signal }) => turns.diff(runOf(pair), path, signal),
    'changes.lines': ({ path, from, count, ...pair }, { signal }) => turns.lines(runOf(pair), path, { from, count }, signal),
    'changes.image': async ({ path, side, ...pair }, { signal }) => {
      const runId = runOf(pair)
      return pictureSide(brain, runId, await turns.content(runId, path, side), signal)
    },
  }
})

/** Only what runs changed is kept in versions of our own. */
function runOf({ runId }: { runId?: string | undefined }): string {
  if (runId === undefined) throw new RpcError(RpcErrorCodes.unsupported, 'changes_git_unavailable')
  return runId
}
