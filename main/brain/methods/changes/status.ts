/*
 * Reports the changes of a target, starts and stops watching them, and reveals a changed file on
 * the computer. Revealing works from a run or from a target, and passes the host the one root that
 * the path may lie in.
 */
import { join } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as changesOf } from '../../services/changes/index.ts'
import { targetRoot } from '../../services/workplace/target.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const changes = changesOf(brain)
  /** Only what a run changed can be shown by its id. */
  const changeOf = (runId: string, path: string) => {
    // The path must equal the recorded one exactly. Path and root are then taken from the record
    // and not from the caller.
    const change = brain.store.runFileChanges.summarize(runId).find((each) => each.path === path)
    if (!change) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_file')
    return change
  }
  return {
    'changes.status': ({ commit, cursor, limit, ...target }, { signal }) => changes.status(target, { commit, cursor, limit }, signal),
    'changes.watch': async ({ on, ...target }) => {
      // Starting is awaited, so ok means that the watch is in place, and a failure reaches the
      // caller.
      if (on) await changes.watches.start(target)
      else changes.watches.stop(target)
      return { ok: true }
    },
    'changes.reveal': async (wanted, { signal }) => {
      if ('runId' in wanted) {
        const { path, root } = changeOf(wanted.runId, wanted.path)
        await brain.host.revealPath({ path, allowedRoots: [root] }, signal)
      } else {
        const { path: root } = await targetRoot(brain, wanted.target)
        // join resolves parts such as '..': '/work/app' and '../x' give '/work/x'. The root is
        // therefore passed along as the limit for the host.
        await brain.host.revealPath({ path: join(root, wanted.path), allowedRoots: [root] }, signal)
      }
      return { ok: true }
    },
  }
})
