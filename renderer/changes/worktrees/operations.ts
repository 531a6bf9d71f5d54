/*
 * Reads a managed working copy's record and carries out its merge or removal. The record from the
 * first step goes into the second, whose calls name the version, and for a merge the commits, that
 * it held. In a group conversation, copies that belong to a task take the group's RPC methods; the
 * others take the plain ones.
 */
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { ManagedWorktree } from '#contract/changes/worktree.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { BrainPeer } from '../../base/rpc.ts'

const READ_MS = 30_000
const WRITE_MS = 120_000

/** How a working copy stands now, on which a change of it is decided. */
export async function inspectWorktree(peer: BrainPeer, target: ChangesTarget, id: string, signal: AbortSignal): Promise<ManagedWorktree> {
  // Holds the cursors already followed. One that comes back would otherwise keep the loop going
  // for ever.
  const seen = new Set<string>()
  let before: string | undefined
  for (;;) {
    const page = await peer.call('worktrees.list', { target, limit: 50, ...(before !== undefined && { before }) }, { signal, timeoutMs: READ_MS })
    const found = page.items.find((each) => each.id === id)
    if (found) return found
    // The last page was reached, or a cursor repeated, without finding the copy, so it is reported
    // as stale.
    if (page.nextBefore === null || seen.has(page.nextBefore)) throw new RpcError(RpcErrorCodes.invalidParams, 'worktree_stale')
    before = page.nextBefore
    seen.add(before)
  }
}

/** Merges a working copy into the folder that it was made from, or removes it. One that a group's task owns is the group's. */
export async function changeWorktree(peer: BrainPeer, target: ChangesTarget, record: ManagedWorktree, removes: boolean, signal: AbortSignal): Promise<void> {
  const { id, taskId, version, head, sourceHead } = record
  const options = { signal, timeoutMs: WRITE_MS }
  const groupId = target.conversationKey.startsWith('group:') ? target.conversationKey.slice('group:'.length) : undefined
  // Both are needed: "group:42" with a task gives groupId "42", while a direct conversation keeps
  // to the plain calls even if the record has a taskId.
  const task = groupId !== undefined && taskId !== undefined ? { groupId, taskId } : undefined
  const decided = { requestId: crypto.randomUUID(), expectedVersion: version }
  if (removes) {
    await (task ? peer.call('groups.tasks.worktree.remove', { ...task, ...decided }, options) : peer.call('worktrees.remove', { target, id, ...decided }, options))
    return
  }
  // Only merging needs both commits, so a removal gets by without them.
  if (!head || !sourceHead) throw new RpcError(RpcErrorCodes.invalidParams, 'worktree_dirty')
  const merge = { ...decided, expectedTargetHead: sourceHead, expectedWorktreeHead: head }
  await (task ? peer.call('groups.tasks.worktree.integrate', { ...task, ...merge }, options) : peer.call('worktrees.integrate', { target, id, ...merge }, options))
}
