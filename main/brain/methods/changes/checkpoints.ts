/*
 * Lists the file checkpoints of a conversation and puts files back from them. Requests name a
 * checkpoint or a restore by id, and either is first traced to the conversation it belongs to.
 * Starting or resuming a restore also wants the folder to be idle, and tells listeners afterwards
 * that the changes of the run are different. The restorer does the actual work, while answers
 * leave here in a reduced form that omits the conversation key.
 */
import type { FileCheckpoint } from '#contract/changes/checkpoint.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { CheckpointHead, StoredCheckpoint } from '#store/files/fileCheckpointsRepo.ts'

import { services as checkpointsOf } from '../../services/checkpoints/index.ts'
import { services as workplaceOf } from '../../services/workplace/index.ts'
import { targetRoot, targetRoots } from '../../services/workplace/target.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { fileCheckpoints } = brain.store
  const checkpoints = checkpointsOf(brain)

  // An id alone is not enough: the checkpoint must belong to the conversation that asks. One that
  // is missing and one of another conversation give the same error.
  const ofTarget = ({ conversationKey }: ChangesTarget, id: string): StoredCheckpoint => {
    const checkpoint = fileCheckpoints.get(id)
    if (checkpoint?.scopeKey === conversationKey) return checkpoint
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_checkpoint')
  }
  // A restore is checked by way of its checkpoint, so it cannot be resumed or recovered from
  // another conversation.
  const restoreIn = (target: ChangesTarget, restoreId: string) => {
    const restore = checkpoints.restorer.get(restoreId)
    if (!restore) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_restore')
    return ofTarget(target, restore.checkpointId)
  }
  // Refuses while the folder is in use, since putting files back would then mix with the work
  // going on there.
  const requireIdle = async ({ root }: StoredCheckpoint): Promise<void> => {
    if (await workplaceOf(brain).isBusy(root)) throw new RpcError(RpcErrorCodes.busy, 'changes_busy')
  }
  /** What was put back is no longer a change of its run, wherever that is shown. */
  const telling = async <Result>({ runId, scopeKey }: StoredCheckpoint, restoring: Promise<Result>): Promise<Result> => {
    // The await has to stay: without it, finally would run and send the event before the restore
    // has ended. The event goes out after a failure too, as some files may have been put back by
    // then.
    try {
      return await restoring
    } finally {
      brain.emit('changes.changed', { conversationKey: scopeKey, runId, reason: 'turn' })
    }
  }

  return {
    'changes.checkpoints.forRun': async ({ target, runId }) => {
      // The two lookups do not depend on each other, so they run side by side.
      const [roots, found] = await Promise.all([targetRoots(brain, target), checkpoints.ofRun(runId)])
      return found.filter(({ scopeKey }) => scopeKey === target.conversationKey).flatMap((checkpoint) => {
        // A checkpoint whose folder is no longer among the roots of the target is dropped, as
        // there is no rootId to give for it. The cut to five comes last, so dropped ones do not
        // use up a place.
        const rootId = roots.find(({ path }) => path === checkpoint.root)?.id
        return rootId === undefined ? [] : [{ ...summary(checkpoint), rootId }]
      }).slice(0, 5)
    },
    'changes.checkpoints.list': async ({ target, before, limit }) => {
      const { path: root } = await targetRoot(brain, target)
      // With a limit of 20 and 21 rows read, 20 are returned and nextBefore is the id of the
      // twentieth. With exactly 20 rows nextBefore is null, which ends the paging.
      return page(fileCheckpoints.list({ botId: null, scopeKey: target.conversationKey, root }, limit, before).map(summary), limit)
    },
    'changes.checkpoints.get': ({ target, id }) => whole(ofTarget(target, id)),
    'changes.checkpoints.create': async ({ target, runId }) => {
      const { path } = await targetRoot(brain, target)
      // A run may have checkpoints for other folders or conversations, so both must match.
      const checkpoint = (await checkpoints.ofRun(runId)).find(({ root, scopeKey }) => root === path && scopeKey === target.conversationKey)
      if (!checkpoint) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_checkpoint')
      return whole(checkpoint)
    },
    'changes.checkpoints.restore': async ({ target, id, ...request }) => {
      const checkpoint = ofTarget(target, id)
      // The requestId is looked up as the id of a restore. A repeated request whose restore is
      // already known skips the idle check and goes on to the restorer, instead of being refused
      // as busy.
      if (!checkpoints.restorer.get(request.requestId)) await requireIdle(checkpoint)
      return telling(checkpoint, checkpoints.restorer.restore(checkpoint, request))
    },
    'changes.checkpoints.restores': ({ target, id, before, limit }) => {
      const { id: checkpointId } = ofTarget(target, id)
      // What the restorer knows of a restore takes precedence over the stored row, which is used
      // when the restorer has none.
      return page(fileCheckpoints.restores(checkpointId, limit, before).map((restore) => checkpoints.restorer.get(restore.id) ?? restore), limit)
    },
    'changes.checkpoints.resume': async ({ target, restoreId }) => {
      const checkpoint = restoreIn(target, restoreId)
      // Unlike a repeated restore request, resuming has no exception: the folder must be idle.
      await requireIdle(checkpoint)
      return telling(checkpoint, checkpoints.restorer.resume(restoreId, checkpoint))
    },
    'changes.checkpoints.recover': ({ target, restoreId }) => checkpoints.restorer.recover(restoreId, restoreIn(target, restoreId)),
  }
})

/**
 * Picks the fields by name, so that items and scopeKey do not slip into the answer of a list.
 */
const summary = ({ id, botId, runId, root, state, version, createdAt, truncated }: CheckpointHead): Omit<FileCheckpoint, 'items'> =>
  ({ id, botId, runId, root, state, version, createdAt, truncated })

/**
 * The items come along only where a single checkpoint was asked for.
 */
const whole = (checkpoint: StoredCheckpoint): FileCheckpoint => ({ ...summary(checkpoint), items: checkpoint.items })

/** The stores read one more than was asked for. */
const page = <Item extends { readonly id: string }>(items: readonly Item[], limit: number) =>
  ({ items: items.slice(0, limit), nextBefore: items.length > limit ? items[limit - 1]?.id ?? null : null })
