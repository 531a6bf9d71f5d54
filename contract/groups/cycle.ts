import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { MAX_AUTO_ROUNDS } from './group.ts'

/** How far the Bots have come with one request of the person, by themselves. */
export const GroupCycleSchema = z.strictObject({
  /** Absent until the person first asks for something. */
  cycleId: IdSchema.optional(),
  /** The turns that Bots took because of other Bots. */
  rounds: countSchema,
  /** They took as many as the group allows, and wait for the person. */
  limited: z.boolean(),
  /** Names this stop. */
  roundLimitId: IdSchema.optional(),
  /** Work that one member gave to another. */
  handoffs: countSchema,
})
export type GroupCycle = z.infer<typeof GroupCycleSchema>

/** How the coordinator carries out one request. */
export const CoordinatorCycleSchema = z.strictObject({
  cycleId: IdSchema,
  errors: countSchema,
  extensions: countSchema,
  status: z.enum(['open', 'waiting', 'solo', 'ended']),
  delegationRequested: z.boolean().optional(),
  planningOnly: z.boolean().optional(),
  continuationRunId: IdSchema.optional(),
  messageId: IdSchema.nullable(),
  sourceRunId: IdSchema,
  lastCall: z.string().check(maxLength(300)).nullable(),
})
export type CoordinatorCycle = z.infer<typeof CoordinatorCycleSchema>

const group = z.strictObject({ groupId: IdSchema })
const limit = z.int().min(1).max(MAX_AUTO_ROUNDS)

export const GroupCycleMethods = {
  'groups.state': { params: group, result: GroupCycleSchema },
  /** Lets the Bots go on after a stop at the limit. "group_rounds_stale" when the stop or the limit is another by now. */
  'groups.rounds.continue': {
    params: group.extend({ roundLimitId: IdSchema, expectedLimit: limit, autoRoundLimit: limit.optional() }),
    result: ok,
  },
} as const satisfies MethodTable
