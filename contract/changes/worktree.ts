import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { GitOidSchema } from './git.ts'

const path = z.string().check(maxLength(4096))

export const ManagedWorktreeStateSchema = z.enum([
  'creating',
  'ready',
  'integrating',
  'removing',
  'removed',
  'interrupted',
  'conflict',
])
export type ManagedWorktreeState = z.infer<typeof ManagedWorktreeStateSchema>

/** A second working copy of a repository, made so that a Bot can work apart from the person. */
export const ManagedWorktreeSchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  sourcePath: path,
  path,
  branch: z.string().check(maxLength(200)),
  baseHead: GitOidSchema,
  head: GitOidSchema.nullable(),
  /** These three come from looking at the folders and are never stored. */
  clean: z.boolean().optional(),
  sourceHead: GitOidSchema.optional(),
  sourceClean: z.boolean().optional(),
  /** The group's task that owns the copy and decides about it. */
  taskId: IdSchema.optional(),
  /** Where its changes go when that is not the source. */
  integrationPath: path.optional(),
  state: ManagedWorktreeStateSchema,
  /** Rises with every change; a change names the one that it was decided on. */
  version: z.int().positive(),
  createdAt: datetime,
  updatedAt: datetime,
  /** To look at a copy is not to work in it. */
  bindingRequired: z.literal(true),
})
export type ManagedWorktree = z.infer<typeof ManagedWorktreeSchema>

/** A reserved place for one new working copy. */
export const WorktreeAllocationSchema = z.strictObject({ id: IdSchema, parentPath: path, expiresAt: datetime })
export type WorktreeAllocation = z.infer<typeof WorktreeAllocationSchema>

/** Any working copy of a folder's repository, as people see it. */
export const WorktreeViewSchema = z.strictObject({
  /** As a folder of the conversation; of a managed one its own id. */
  rootId: IdSchema,
  path,
  name: path,
  /** Null while no branch is checked out. */
  branch: path.nullable(),
  head: GitOidSchema.nullable(),
  locked: z.boolean(),
  /** Its folder is gone. */
  prunable: z.boolean(),
  isMain: z.boolean().optional(),
  managed: ManagedWorktreeSchema.optional(),
  /** Of the task that owns it, and the topic in which that was given. */
  groupId: IdSchema.optional(),
  sourceConversationId: IdSchema.optional(),
  /** What the person may do with it here. */
  capabilities: z.strictObject({
    view: z.boolean(),
    review: z.boolean(),
    integrate: z.boolean(),
    remove: z.boolean(),
    recover: z.boolean().optional(),
    reason: z.string().check(maxLength(100)).optional(),
  }),
})
export type WorktreeView = z.infer<typeof WorktreeViewSchema>
