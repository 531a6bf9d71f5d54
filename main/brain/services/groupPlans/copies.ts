import { randomUUID } from 'node:crypto'

import { RpcError } from '#contract/rpc/errors.ts'
import { readHead } from '#platform/git/head.ts'
import { gitStatus } from '#platform/git/status.ts'
import type { GroupWorkflow, WorkflowStep } from '#store/plans/groupWorkflowsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { uncommittedFiles } from '../changes/changedFiles.ts'
import { services as worktreesOf } from '../worktrees/index.ts'
import { openPlace } from '../worktrees/place.ts'

type Place = Pick<WorkflowStep, 'workspace' | 'worktreeId'>

/**
 * Where a step works while others do, too: in a working copy of the group's repository, or taking turns where what the
 * person has not committed yet would be missing from one. Other folders need neither, since steps write different files.
 */
export async function placeBesideOthers(brain: Brain, { groupId }: GroupWorkflow): Promise<Place> {
  const target = { conversationKey: `group:${groupId}` }
  const worktrees = worktreesOf(brain)
  try {
    const folder = (await openPlace(brain, target))?.repository?.folder
    if (folder === undefined) return {}
    const { head, files } = await gitStatus({ cwd: folder, signal: brain.stopping })
    const isClean = head !== undefined && uncommittedFiles(files, undefined).length === 0
    const allocation = isClean ? await worktrees.allocate(target) : null
    if (!allocation || head === undefined) return { workspace: 'shared' }
    const { id: worktreeId } = await worktrees.create(target, { allocationId: allocation.id, requestId: randomUUID(), expectedSourceHead: head })
    return { workspace: 'own', worktreeId }
  } catch (error) {
    logFault(brain, { module: 'groupPlans', event: 'copy_not_made' }, error)
    return { workspace: 'shared' }
  }
}

/** Lets a task work in the copy that its step was given, or in the one that an earlier attempt has left. */
export function enterCopy({ store }: Brain, { groupId, topicId }: GroupWorkflow, { worktreeId, taskId: before, ownerBotId }: WorkflowStep, taskId: string, threadId: string): void {
  const copy = worktreeId === undefined ? undefined : store.managedWorktrees.get(worktreeId)
  if (!copy?.identity || copy.state !== 'ready') return
  if (before === null || !store.groupMemberWorkspaces.rekey(before, taskId, copy.id)) {
    store.groupMemberWorkspaces.save({
      taskId, groupId, sourceConversationId: topicId, botId: ownerBotId, worktreeId: copy.id, integrationPath: copy.sourcePath,
      workspaceRevision: store.groups.get(groupId)?.workspaceRevision ?? 0, state: 'working', errorCode: null, runId: null,
    })
  }
  store.managedWorktrees.bind(threadId, ownerBotId, copy.id, copy.identity)
}

/** Takes what a step did in its copy over into the group's folder; "merging" while somebody works there. */
export async function mergeCopy(brain: Brain, { groupId }: GroupWorkflow, { worktreeId, taskId }: WorkflowStep): Promise<NonNullable<WorkflowStep['workspace']>> {
  const copy = worktreeId === undefined ? undefined : brain.store.managedWorktrees.get(worktreeId)
  // After a crash the merge may have come to its end already.
  if (!copy || taskId === null || copy.state === 'removed') return 'merged'
  try {
    const [target, own] = await Promise.all([copy.sourcePath, copy.path].map((cwd) => readHead({ cwd, signal: brain.stopping })))
    const { state } = await worktreesOf(brain).integrateTask(groupId, taskId, {
      requestId: randomUUID(), expectedVersion: copy.version, expectedTargetHead: target?.commit ?? '', expectedWorktreeHead: own?.commit ?? '',
    })
    return state === 'conflict' ? 'conflict' : 'merged'
  } catch (error) {
    if (error instanceof RpcError && error.message === 'changes_busy') return 'merging'
    logFault(brain, { module: 'groupPlans', event: 'copy_not_merged' }, error)
    return 'conflict'
  }
}
