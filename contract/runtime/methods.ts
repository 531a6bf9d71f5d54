import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { LiveActivitySchema } from './liveActivity.ts'

export const RuntimeHealthSchema = z
  .strictObject({
    healthy: z.boolean(),
    /** What could not be brought to an end: the sessions of failed runs, or all that pages had begun. */
    reason: z.enum(['run_drain_failed', 'interactive_drain_failed']).nullable(),
    /** Whose sessions stayed open. */
    botIds: z.array(IdSchema).max(128),
  })
  .refine(({ healthy, reason }) => healthy === (reason === null))
export type RuntimeHealth = z.infer<typeof RuntimeHealthSchema>

/** Whether commands in the background are held back. */
export const CommandPauseSchema = z.strictObject({
  paused: z.enum(['retrying', 'stuck']).nullable(),
  cleanupUnconfirmed: z.literal(true).optional(),
})
export type CommandPause = z.infer<typeof CommandPauseSchema>

export const RuntimeMethods = {
  'runtime.health.get': { params: noParams, result: RuntimeHealthSchema },
  'runtime.commands.get': { params: noParams, result: CommandPauseSchema },
  'runtime.commands.recheck': { params: noParams, result: CommandPauseSchema, timeoutMs: 120_000 },
  /** Lets go of what did not end: of one Bot, or of what pages had begun. */
  'runtime.forceRelease': {
    params: z.strictObject({ botId: IdSchema.optional(), confirmed: z.literal(true) }),
    result: RuntimeHealthSchema,
    timeoutMs: 45_000,
  },
} as const satisfies MethodTable

export const RuntimeEvents = {
  /** With those that wait for an answer, each once. */
  'runtime.activeRuns': z.strictObject({ count: countSchema }),
  'runtime.liveActivity': LiveActivitySchema,
  'runtime.health': RuntimeHealthSchema,
  'runtime.commands': CommandPauseSchema,
} as const satisfies EventTable
