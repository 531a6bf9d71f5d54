import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { BackgroundCommandRecordSchema, BackgroundCommandSchema, LocalPortSchema } from './backgroundCommand.ts'

/** A command that still runs inside its tool call. */
export const ForegroundCommandKeySchema = z.strictObject({
  botId: IdSchema,
  runId: IdSchema,
  toolCallId: z.string().min(1).check(maxLength(200)),
})

export const ForegroundCommandStateSchema = ForegroundCommandKeySchema.extend({
  active: z.boolean(),
  /** It can be moved to the background now. */
  available: z.boolean(),
  reason: z.literal('limit').optional(),
})
export type ForegroundCommandState = z.infer<typeof ForegroundCommandStateSchema>

const job = z.strictObject({ botId: IdSchema, id: IdSchema })

export const BackgroundCommandMethods = {
  'foregroundCommands.get': { params: ForegroundCommandKeySchema, result: ForegroundCommandStateSchema.nullable() },
  /** Lets the command go on in the background. */
  'foregroundCommands.promote': { params: ForegroundCommandKeySchema, result: ok },
  /** Of one Bot, newest first. */
  'backgroundCommands.list': {
    params: z.strictObject({ botId: IdSchema, conversationId: IdSchema.optional(), limit: z.int().min(1).max(50).optional() }),
    result: z.array(BackgroundCommandSchema).max(50),
  },
  /** Of all Bots: running ones by their start, ended ones by their end, newest first. */
  'backgroundCommands.page': {
    params: z.strictObject({
      state: z.enum(['running', 'ended']),
      /** Only these, if the other filters let them through. */
      ids: z.array(IdSchema).min(1).max(32).optional(),
      from: datetime.optional(),
      groupId: IdSchema.optional(),
      botId: IdSchema.optional(),
      before: IdSchema.optional(),
      limit: z.int().min(1).max(100).optional(),
    }),
    result: z.array(BackgroundCommandRecordSchema).max(100),
  },
  'backgroundCommands.stop': { params: job, result: BackgroundCommandSchema },
  /** Lets the Bot go on after a command that waits for the person. */
  'backgroundCommands.continue': { params: job, result: BackgroundCommandSchema },
  'backgroundCommands.output': { params: job, result: z.strictObject({ text: z.string().check(maxLength(20_000)).nullable() }) },
  /** Shows what the command serves in the Bot's browser. Only a port is chosen, never an address. */
  'backgroundCommands.open': { params: job.extend({ port: LocalPortSchema.optional() }), result: ok },
} as const satisfies MethodTable

export const BackgroundCommandEvents = {
  'foregroundCommands.changed': ForegroundCommandStateSchema,
  'backgroundCommands.changed': BackgroundCommandSchema,
} as const satisfies EventTable
