import * as z from 'zod'

import { ChatAdditionModeSchema, ChatAdditionReceiptSchema, ChatAdditionStatusSchema } from '../chat/additions.ts'
import { hasContent, MessageContentFields, NO_CONTENT } from '../chat/content.ts'
import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

const addition = z.strictObject({ groupId: IdSchema, conversationId: IdSchema, requestId: IdSchema })

export const GroupAppendSchema = addition
  .extend({
    /** The member whose run is under way. */
    botId: IdSchema,
    runId: IdSchema,
    mode: ChatAdditionModeSchema,
    /** The member that the addition is for. */
    targetBotId: IdSchema.optional(),
    ...MessageContentFields,
  })
  .refine(hasContent, NO_CONTENT)
export type GroupAppend = z.infer<typeof GroupAppendSchema>

export const GroupAdditionMethods = {
  /** Adds a message to a member's run that is under way. */
  'groups.append': { params: GroupAppendSchema, result: ChatAdditionReceiptSchema },
  'groups.appendMode': { params: addition.extend({ mode: ChatAdditionModeSchema }), result: ChatAdditionReceiptSchema },
  /** For a caller that never got its answer. */
  'groups.appendStatus': { params: addition.extend({ botId: IdSchema }), result: ChatAdditionStatusSchema },
} as const satisfies MethodTable
