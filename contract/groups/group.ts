import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'
import { datetime } from '../common/time.ts'
import { RunnerLocationSchema } from '../execution/location.ts'
import { ModelOverrideSchema } from '../providers/modelReference.ts'
import { FolderIdSchema } from '../topics/folders.ts'

export const MAX_GROUP_MEMBERS = 6
export const MAX_AUTO_ROUNDS = 10

/** The next higher limit that a group may be given; none at the top. */
export function nextGroupRoundLimit(limit: number): number | undefined {
  return limit < MAX_AUTO_ROUNDS ? limit + 1 : undefined
}

export const GroupMemberSchema = z.strictObject({
  botId: IdSchema,
  position: z.int().min(0).max(MAX_GROUP_MEMBERS - 1),
  joinedAt: datetime,
})
export type GroupMember = z.infer<typeof GroupMemberSchema>

/** Where a group works by default: where its coordinator does, or in the folder of one member. */
export const GroupWorkplaceSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('coordinator') }),
  z.strictObject({ kind: z.literal('folder'), botId: IdSchema, folderId: FolderIdSchema }),
])
export type GroupWorkplace = z.infer<typeof GroupWorkplaceSchema>

const path = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))

export const GroupFolderSchema = z.strictObject({
  id: IdSchema,
  name: path,
  path,
  /** The paired computer that holds the folder; this one when absent. */
  location: RunnerLocationSchema.optional(),
  displayPath: path,
  role: z.enum(['primary', 'readonly']).optional(),
})
export type GroupFolder = z.infer<typeof GroupFolderSchema>

/** A working copy of its own in which a member carries out one task. */
export const GroupMemberWorkspaceSchema = z.strictObject({
  taskId: IdSchema,
  sourceConversationId: IdSchema,
  botId: IdSchema,
  path: z.string(),
  branch: z.string(),
  state: z.enum([
    'preparing',
    'working',
    'awaiting_integration',
    'integrating',
    'integrated',
    'conflict',
    'interrupted',
    'removed',
  ]),
  errorCode: z.string().nullable(),
})
export type GroupMemberWorkspace = z.infer<typeof GroupMemberWorkspaceSchema>

/** What a person can change about a group. */
const changeable = {
  name: z.string().trim().min(1).check(maxLength(200)),
  coordinatorBotId: IdSchema,
  announcement: z.string().check(maxLength(8000)),
  autoRoundLimit: z.int().min(1).max(MAX_AUTO_ROUNDS),
  paused: z.boolean(),
  workplace: GroupWorkplaceSchema,
}

export const GroupSchema = z.strictObject({
  id: IdSchema,
  ...changeable,
  archivedAt: datetime.nullable().optional(),
  /** External agents among the members are told about the plan step that they work on. */
  externalAgentStepContext: z.boolean().default(true),
  folders: z.array(GroupFolderSchema).max(32).optional(),
  /** Null is the group's own folder. */
  primaryFolderId: IdSchema.nullable().optional(),
  workspaceRevision: countSchema.optional(),
  memberWorkspaces: z.array(GroupMemberWorkspaceSchema).max(50).optional(),
  members: z.array(GroupMemberSchema).min(2).max(MAX_GROUP_MEMBERS),
  /** The current topic. */
  conversationId: IdSchema,
  topicModelOverride: ModelOverrideSchema.optional(),
  topicTitle: z.string().optional(),
  topicArchivedAt: datetime.nullable().optional(),
  createdAt: datetime,
  updatedAt: datetime,
})
export type Group = z.infer<typeof GroupSchema>

/** A change to a group: what is absent stays as it is. */
export const GroupPatchSchema = z.strictObject({ ...changeable, externalAgentStepContext: z.boolean() }).partial()
export type GroupPatch = z.infer<typeof GroupPatchSchema>

/** Without a coordinator it is the main Bot if that is a member, or else the first member that can be one. */
export const NewGroupSchema = z.strictObject({
  name: changeable.name,
  botIds: z
    .array(IdSchema)
    .min(2)
    .max(MAX_GROUP_MEMBERS)
    .refine((ids) => new Set(ids).size === ids.length, 'Duplicate member'),
  coordinatorBotId: IdSchema.optional(),
  announcement: changeable.announcement.optional(),
  autoRoundLimit: changeable.autoRoundLimit.default(8),
  externalAgentStepContext: z.boolean().optional(),
  workplace: GroupWorkplaceSchema.optional(),
})
export type NewGroup = z.input<typeof NewGroupSchema>

export const GroupPageSchema = PageSchema.extend({
  /** What the name must hold. */
  query: z.string().trim().check(maxLength(200)).optional(),
  archived: z.boolean().optional(),
})
export type GroupPage = z.infer<typeof GroupPageSchema>

/** The first requests that a group suggests. */
export const GroupQuickStartsSchema = z.array(z.string().trim().min(1).check(maxLength(300))).min(1).max(6)
