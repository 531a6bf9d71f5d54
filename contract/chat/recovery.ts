import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { RunStatusSchema } from '../runs/run.ts'

/** What is left of a run that did not come to its end. */
export const ChatRecoverySchema = z.strictObject({
  run: z.strictObject({ status: RunStatusSchema }),
  /** What the Bot remembers of the conversation. */
  session: z.discriminatedUnion('state', [
    z.strictObject({ state: z.literal('available'), entryCount: countSchema }),
    z.strictObject({ state: z.literal('missing') }),
  ]),
  /** Whether it can be tried again; "already_requested" when that is under way or done. */
  continuation: z.enum(['ready', 'already_requested', 'active', 'unavailable']),
  fileCheckpoint: z.strictObject({ state: z.enum(['retained', 'skipped']) }).optional(),
})
export type ChatRecovery = z.infer<typeof ChatRecoverySchema>

export const ChatRecoveryMethods = {
  'chat.recovery': { params: z.strictObject({ botId: IdSchema, conversationId: IdSchema, runId: IdSchema }), result: ChatRecoverySchema },
} as const satisfies MethodTable
