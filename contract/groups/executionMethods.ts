/*
 * Describes how a group's execution settings are read and changed, and how the usage of one topic
 * is read. Reading and changing answer with the same settings schema, which the change event
 * carries too. The group schemas are cut from the general execution ones: `omit` drops keys and
 * `extend` adds the group's own.
 */
import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { BudgetSnapshotSchema, ExecutionLimitsSchema, ExecutionSettingsSchema } from '../execution/limits.ts'
import { ExecutionModeSchema } from '../execution/mode.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'

/** How all runs of a group work. */
export const GroupExecutionSettingsSchema = ExecutionSettingsSchema.omit({ botId: true, conversationId: true }).extend({ groupId: IdSchema })
export type GroupExecutionSettings = z.infer<typeof GroupExecutionSettingsSchema>

/** What the runs of one topic of a group have used together. */
export const GroupExecutionUsageSchema = z.strictObject({
  groupId: IdSchema,
  conversationId: IdSchema,
  cycleId: IdSchema.nullable(),
  rootCount: countSchema,
  totals: BudgetSnapshotSchema.omit({ rootRunId: true, limits: true, exhaustedReason: true, version: true, costRaises: true }).extend({
    exhaustedRoots: countSchema,
    /** Of these, those that went round in circles. */
    repeatedRoots: countSchema.optional(),
  }),
})
export type GroupExecutionUsage = z.infer<typeof GroupExecutionUsageSchema>

/**
 * Plain fields, not a schema, so that they can be spread into the params below.
 */
const group = { groupId: IdSchema }

/**
 * A change must bring a mode or limits: `groupId` with `expectedVersion` 3 alone fails with
 * "Nothing to change", while adding just `mode` passes.
 */
export const GroupExecutionMethods = {
  'groups.execution.get': { params: z.strictObject(group), result: GroupExecutionSettingsSchema },
  'groups.execution.set': {
    params: z
      .strictObject({ ...group, expectedVersion: countSchema, mode: ExecutionModeSchema.optional(), limits: ExecutionLimitsSchema.optional() })
      .refine(({ mode, limits }) => mode !== undefined || limits !== undefined, 'Nothing to change'),
    result: GroupExecutionSettingsSchema,
  },
  'groups.execution.usage': {
    params: z.strictObject({ ...group, conversationId: IdSchema, cycleId: IdSchema.nullable().optional() }),
    result: GroupExecutionUsageSchema,
  },
} as const satisfies MethodTable

export const GroupExecutionEvents = {
  'groups.execution.changed': GroupExecutionSettingsSchema,
} as const satisfies EventTable
