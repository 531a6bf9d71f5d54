import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ModelOverrideSchema } from '../providers/modelReference.ts'
import { FolderIdSchema } from './folders.ts'

/** A topic of a Bot or a group, or the thread of a task. */
export const ConversationSchema = z.strictObject({
  id: IdSchema,
  kind: z.enum(['dm', 'group', 'thread']),
  botId: IdSchema.nullable(),
  groupId: IdSchema.nullable().optional(),
  threadOf: IdSchema.nullable().optional(),
  routineId: IdSchema.nullable().optional(),
  title: z.string().check(maxLength(200)).optional(),
  modelOverride: ModelOverrideSchema.optional(),
  readOnly: z.literal(true).optional(),
  /** The application that an imported conversation came from. */
  importSource: z.string().min(1).check(maxLength(32)).optional(),
  workplaceFolderId: FolderIdSchema.nullable().optional(),
  workplaceRevision: countSchema.optional(),
  archivedAt: datetime.nullable().optional(),
  /** The agent runtime's file of this conversation. */
  veskSessionFile: z.string().nullable(),
  createdAt: datetime,
  updatedAt: datetime,
})
export type Conversation = z.infer<typeof ConversationSchema>
