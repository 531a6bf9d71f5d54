import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { GitOidSchema } from './git.ts'
import { ChangesTargetSchema } from './target.ts'
import { ManagedWorktreeSchema, WorktreeAllocationSchema, WorktreeViewSchema } from './worktree.ts'

const inTarget = z.strictObject({ target: ChangesTargetSchema })
const page = inTarget.extend({ before: IdSchema.optional(), limit: z.int().min(1).max(50).default(20) })
const one = inTarget.extend({ id: IdSchema })
const version = z.int().positive()
const WORKTREE_MS = 120_000

/** What a change of a working copy was decided on; each press of a button is a request of its own. */
export const removal = z.strictObject({ requestId: IdSchema, expectedVersion: version })
export const integration = removal.extend({ expectedTargetHead: GitOidSchema, expectedWorktreeHead: GitOidSchema })

export const WorktreeMethods = {
  /** All working copies of the repository, the person's own too. */
  'worktrees.views': {
    params: page,
    result: z.strictObject({ items: z.array(WorktreeViewSchema).max(50), nextBefore: IdSchema.nullable() }),
  },
  /** The managed ones, newest first. */
  'worktrees.list': {
    params: page,
    result: z.strictObject({ items: z.array(ManagedWorktreeSchema).max(50), nextBefore: IdSchema.nullable() }),
  },
  /** Reserves the place of a new one; null where none can be made. */
  'worktrees.allocate': { params: inTarget, result: WorktreeAllocationSchema.nullable(), timeoutMs: WORKTREE_MS },
  'worktrees.create': {
    params: inTarget.extend({ allocationId: IdSchema, requestId: IdSchema, expectedSourceHead: GitOidSchema }),
    result: ManagedWorktreeSchema,
    timeoutMs: WORKTREE_MS,
  },
  /** Merges its commits into the folder that it was made from. */
  'worktrees.integrate': { params: one.extend(integration.shape), result: ManagedWorktreeSchema, timeoutMs: WORKTREE_MS },
  /** From now on the conversation's runs work in it. */
  'worktrees.bind': { params: one.extend({ expectedVersion: version }), result: ok },
  /** Finds out how far a change came that was cut short, and settles it. */
  'worktrees.recover': { params: one, result: ManagedWorktreeSchema, timeoutMs: WORKTREE_MS },
  'worktrees.remove': { params: one.extend(removal.shape), result: ManagedWorktreeSchema, timeoutMs: WORKTREE_MS },
} as const satisfies MethodTable

export const WorktreeReviewMethods = {
  /** A Bot reads what changed in a working copy, and says what it thinks of it. */
  'worktrees.review': {
    params: inTarget.extend({ rootId: IdSchema }),
    result: z.strictObject({
      runId: IdSchema, botId: IdSchema, conversationId: IdSchema, rootId: IdSchema, path: z.string().check(maxLength(4096)),
    }),
    timeoutMs: 30_000,
  },
} as const satisfies MethodTable
