import * as z from 'zod'

import { MessageSchema } from '../chat/message.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { ConversationSchema } from '../topics/conversation.ts'
import { FolderSelectionSchema } from '../topics/folders.ts'
import { topicTitle } from '../topics/methods.ts'
import { isRunnerFolder, NO_RUNNER_FOLDER, PICK_MS, runnerFolder } from './folderMethods.ts'
import { GroupFolderSchema, GroupSchema } from './group.ts'

export const GroupTopicSchema = ConversationSchema.extend({
  folders: z.array(GroupFolderSchema).max(32),
  /** Null is the group's own folder. */
  primaryFolderId: IdSchema.nullable(),
  workspaceRevision: countSchema,
  messageCount: countSchema.optional(),
  isCurrent: z.boolean().optional(),
  /** Bots work in its folders, so these stay as they are. */
  workplaceBusy: z.boolean().optional(),
})
export type GroupTopic = z.infer<typeof GroupTopicSchema>

const group = z.strictObject({ groupId: IdSchema })
const topic = group.extend({ topicId: IdSchema })

export const GroupTopicMethods = {
  'groups.topics.list': {
    params: PageSchema.extend({
      groupId: IdSchema,
      query: z.string().trim().check(maxLength(200)).optional(),
      archived: z.boolean().optional(),
    }),
    result: z.array(GroupTopicSchema).max(200),
  },
  /** Begins the group's new current topic. A request that comes again makes no second one. */
  'groups.topics.create': {
    params: group.extend({
      requestId: IdSchema.optional(),
      /** The person is asked for a folder first. */
      selectFolder: z.boolean().optional(),
      folderChoiceId: IdSchema.optional(),
      /** With the group's present folders. */
      inheritWorkspace: z.boolean().optional(),
      /** Folders of the group, and those that "groups.topics.pickFolder" gave. */
      selection: FolderSelectionSchema.optional(),
    }),
    result: GroupSchema,
    timeoutMs: PICK_MS,
  },
  'groups.topics.archive': { params: topic, result: GroupSchema },
  'groups.topics.rename': { params: topic.extend({ title: topicTitle }), result: GroupTopicSchema },
  'groups.topics.restore': { params: topic, result: GroupTopicSchema },
  'groups.topics.switch': { params: topic, result: GroupSchema },
  /** A folder for a topic that is still to begin; null when the person picks none. */
  'groups.topics.pickFolder': {
    params: group.extend(runnerFolder).refine(isRunnerFolder, NO_RUNNER_FOLDER),
    result: GroupFolderSchema.pick({ path: true, name: true, location: true }).extend({ choiceId: IdSchema }).nullable(),
    timeoutMs: PICK_MS,
  },
  /** The newest messages, or those before one; oldest first. */
  'groups.topics.history': { params: PageSchema.extend(topic.shape), result: z.array(MessageSchema) },
} as const satisfies MethodTable
