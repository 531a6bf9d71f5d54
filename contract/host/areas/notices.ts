import * as z from 'zod'

import { BotPanelTabSchema } from '../../app/navigation.ts'
import { IdSchema } from '../../common/id.ts'
import { maxLength } from '../../common/maxLength.ts'
import type { MethodTable } from '../../rpc/tables.ts'

const notification = z.strictObject({
  title: z.string().trim().min(1).check(maxLength(200)),
  body: z.string().trim().min(1).check(maxLength(2_000)),
  /** Where a click leads. */
  botId: IdSchema,
  tab: BotPanelTabSchema.optional(),
  conversationId: IdSchema.optional(),
  messageId: IdSchema.optional(),
  routineRunId: IdSchema.optional(),
})

export const methods = {
  'host.notify': {
    params: notification,
    result: z.strictObject({ shown: z.boolean(), reason: z.enum(['foreground', 'unsupported', 'failed']).optional() }),
  },
} as const satisfies MethodTable
