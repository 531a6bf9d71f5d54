import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { AbsolutePathSchema, MAX_PATH_LENGTH } from '#contract/common/path.ts'
import { ExecutionModeSchema } from '#contract/execution/mode.ts'
import { WorkspaceSnapshotSchema } from '#contract/execution/workspace.ts'
import { PermissionsSettingsSchema } from '#contract/permissions/settings.ts'
import { TopicWorkplaceSnapshotSchema, WorkplacesSchema } from '#contract/topics/folders.ts'

import { ReviewSourceSchema } from './reviewSource.ts'

const path = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))

/** What a task that a Bot hands on may do: the rights of the run that asked for it, as they were at that moment. */
export const TaskAuthoritySchema = z.strictObject({
  source: ReviewSourceSchema.omit({ worktreeReview: true }).extend({
    groupMemberWorktreeId: IdSchema.optional(),
    topicWorkplace: TopicWorkplaceSnapshotSchema.optional(),
  }),
  permissions: PermissionsSettingsSchema,
  mode: ExecutionModeSchema,
  /** For easy work, which the auxiliary model does. */
  modelTier: z.literal('cheap').optional(),
  workplace: z.strictObject({
    value: WorkplacesSchema,
    displayFolders: z
      .array(z.strictObject({ path: AbsolutePathSchema, displayPath: AbsolutePathSchema.optional() }))
      .max(32)
      .optional(),
    cwd: path,
    roots: z.array(path).max(202),
    home: path,
    boundary: WorkspaceSnapshotSchema,
  }),
})
export type TaskAuthority = z.infer<typeof TaskAuthoritySchema>
