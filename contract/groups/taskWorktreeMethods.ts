import { integration, removal } from '../changes/worktreeMethods.ts'
import { ManagedWorktreeSchema } from '../changes/worktree.ts'
import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

const task = { groupId: IdSchema, taskId: IdSchema }
const WORKTREE_MS = 120_000

/** The working copy in which a member did a task. */
export const GroupTaskWorktreeMethods = {
  'groups.tasks.worktree.integrate': { params: integration.extend(task), result: ManagedWorktreeSchema, timeoutMs: WORKTREE_MS },
  'groups.tasks.worktree.remove': { params: removal.extend(task), result: ManagedWorktreeSchema, timeoutMs: WORKTREE_MS },
} as const satisfies MethodTable
