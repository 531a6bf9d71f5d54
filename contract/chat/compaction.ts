import * as z from 'zod'

import { IdSchema, nameSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

const topic = z.strictObject({ botId: IdSchema, conversationId: IdSchema })
const request = topic.extend({ requestId: IdSchema })

/** What a Bot has to read of a long conversation can be shortened. */
export const ChatCompactionMethods = {
  /** Puts a summary in the place of all but the latest turns, or begins a topic with one. */
  'chat.compact': {
    params: request.extend({ fork: z.boolean() }),
    /** The topic that goes on from the summary. */
    result: z.strictObject({ conversationId: IdSchema }),
    timeoutMs: 1_210_000,
  },
  'chat.compact.cancel': { params: request, result: z.null() },
  /** Whether the person should be told that the conversation has become long. With `dismiss` they have read it, for this model. */
  'chat.contextHint': {
    params: topic.extend({ dismiss: z.literal(true).optional(), modelProvider: nameSchema.optional(), modelId: nameSchema.optional() }),
    result: z.strictObject({ show: z.boolean() }),
  },
} as const satisfies MethodTable
