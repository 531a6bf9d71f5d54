import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { IsolationSchema } from '../permissions/settings.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'

/** Whether a conversation's Bots go ahead without asking, where that may be allowed at all. */
export const ConversationYoloStateSchema = z.strictObject({
  conversationId: IdSchema,
  enabled: z.boolean(),
  /** Null while it is off. */
  enabledAt: datetime.nullable(),
})
export type ConversationYoloState = z.infer<typeof ConversationYoloStateSchema>

/** With the facts that the person confirms. */
export const ConversationYoloSchema = ConversationYoloStateSchema.extend({
  /** Of the commands that this conversation runs on this computer. */
  isolation: IsolationSchema,
  /** Whether the person has agreed, or can, to commands that run on Windows without isolation. */
  windowsDirectRun: z.enum(['consented', 'needs_consent', 'unavailable']).optional(),
})
export type ConversationYolo = z.infer<typeof ConversationYoloSchema>

const conversation = z.strictObject({ conversationId: IdSchema })

export const YoloMethods = {
  'conversations.yolo.get': { params: conversation, result: ConversationYoloSchema },
  /** Turned on, it also lets through what waits for an answer. */
  'conversations.yolo.set': { params: conversation.extend({ enabled: z.boolean() }), result: ConversationYoloSchema },
  /** Turns it on; `acknowledged` is the consent, for the whole device, to commands without isolation. */
  'conversations.yolo.enableOnWindows': {
    params: conversation.extend({ acknowledged: z.literal(true).optional() }),
    result: ConversationYoloSchema,
  },
} as const satisfies MethodTable

export const YoloEvents = {
  'conversations.yolo.changed': ConversationYoloStateSchema,
} as const satisfies EventTable
