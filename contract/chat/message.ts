import * as z from 'zod'

import { AttachmentSchema } from '../attachments/attachment.ts'
import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { MAX_GENERATED_IMAGES } from '../images/generation.ts'
import { RoutineTriggerReportSchema } from '../routines/triggerReport.ts'
import { AgentErrorCodeSchema } from '../runs/errorCode.ts'
import { ToolCallRecordSchema } from '../tools/toolCall.ts'

/** Bots that one message of a group may name. */
export const MAX_MENTIONS = 6

export const MessageSchema = z.strictObject({
  id: IdSchema,
  conversationId: IdSchema,
  /** The Bot that wrote a reply. */
  botId: IdSchema.nullable().optional(),
  role: z.enum(['user', 'assistant', 'error']),
  content: z.string(),
  status: z.enum(['streaming', 'done', 'error', 'aborted']),
  runId: IdSchema.nullable(),
  routineTrigger: RoutineTriggerReportSchema.optional(),
  /** The message reports the result of a task. */
  taskResult: z.strictObject({ taskId: IdSchema, threadId: IdSchema }).optional(),
  mentions: z.array(IdSchema).max(MAX_MENTIONS).optional(),
  /** Brought in from another application. */
  imported: z.literal(true).optional(),
  errorCode: AgentErrorCodeSchema.nullable(),
  /** What the run recorded about the message, each fact under a key with a reader of its own. */
  usage: z.json(),
  attachments: z.array(AttachmentSchema).max(MAX_GENERATED_IMAGES).optional(),
  createdAt: datetime,
  updatedAt: datetime,
  tools: z.array(ToolCallRecordSchema).optional(),
})
export type Message = z.infer<typeof MessageSchema>
