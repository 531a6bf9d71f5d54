import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { SidebarKeySchema } from '../sidebar/sidebar.ts'
import { FolderIdSchema } from '../topics/folders.ts'

/** The folder that a request is about, which most methods take among their own parameters. */
export const ChangesTargetFields = {
  conversationKey: SidebarKeySchema,
  /** Of a direct conversation: this topic's folder instead of the Bot's current one. */
  topicId: IdSchema.optional(),
  /** The primary root when left out. */
  rootId: FolderIdSchema.optional(),
}

export const isChangesTarget = ({ conversationKey, topicId }: { conversationKey: string; topicId?: string | undefined }): boolean =>
  topicId === undefined || conversationKey.startsWith('dm:')

export const INVALID_CHANGES_TARGET = 'Only direct conversations have topics'

export const ChangesTargetSchema = z.strictObject(ChangesTargetFields).refine(isChangesTarget, INVALID_CHANGES_TARGET)
export type ChangesTarget = z.infer<typeof ChangesTargetSchema>
