import * as z from 'zod'

import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'

export const ConnectionTargetSchema = z.strictObject({ kind: z.enum(['bot', 'group']), id: IdSchema })
export type ConnectionTarget = z.infer<typeof ConnectionTargetSchema>

/** Whether a Bot or group can use a connection right now. */
export const ConnectionAvailabilitySchema = z.strictObject({
  /** As it was asked for; "unknown" when it was not named. */
  connection: nameSchema,
  connectorId: IdSchema.optional(),
  name: z.strictObject({ zh: z.string(), en: z.string() }),
  reason: nameSchema,
})
export type ConnectionAvailability = z.infer<typeof ConnectionAvailabilitySchema>

export const ConnectionAvailabilityMethods = {
  'connections.availability': {
    params: z.strictObject({
      target: ConnectionTargetSchema,
      connection: z.string().min(1).check(maxLength(200)),
      tool: z.string().min(1).check(maxLength(4096)).optional(),
    }),
    result: ConnectionAvailabilitySchema,
    timeoutMs: 10_000,
  },
} as const satisfies MethodTable
