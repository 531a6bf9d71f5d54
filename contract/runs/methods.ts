/*
 * Declares, as pairs of zod schemas, the calls that read run logs, list runs, clean up old ones
 * and retry or resume a run. No work is done here: the serving peer checks the params before a
 * handler starts and the result before it is posted. A list over its maximum therefore fails the
 * whole answer instead of being cut.
 */
import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import { ModelPreferenceSchema, ThinkingLevelSchema } from '../providers/modelReference.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { RunSchema } from './run.ts'

const KIB = 1024
/**
 * 262,144: bounds both the limit a caller may ask for and the text that comes back.
 */
const MAX_LOG_PART = 256 * KIB

/**
 * Extending keeps the object strict, so offset and limit are taken by runs.readLog and refused by
 * the other two calls.
 */
const log = z.strictObject({
  runId: IdSchema,
  /** The log of this call instead of the run's. */
  toolCallId: z.string().min(1).check(maxLength(300)).optional(),
})

/**
 * To read on, a caller gives nextOffset back as offset until it is null. An offset may reach 5 ×
 * 1024 × 1024 = 5,242,880.
 */
export const RunLogMethods = {
  /** Counted in the bytes of what is shown, with secrets taken out. */
  'runs.readLog': {
    params: log.extend({ offset: countSchema.max(5 * KIB * KIB).optional(), limit: z.int().min(1).max(MAX_LOG_PART).optional() }),
    result: z.strictObject({
      text: z.string().check(maxLength(MAX_LOG_PART)),
      offset: countSchema,
      /** Null at the end. */
      nextOffset: countSchema.nullable(),
      totalBytes: countSchema,
      truncated: z.boolean(),
    }),
  },
  'runs.revealLog': { params: log, result: z.null() },
  'runs.openLog': { params: log, result: z.null() },
} as const satisfies MethodTable

/**
 * The picked schema stays strict: a handler has to cut its rows down to these six fields, since a
 * whole Run fails the result check.
 */
export const RunListMethods = {
  /** The newest first. */
  'chat.runs': {
    params: PageSchema.extend({
      botId: IdSchema.optional(),
      groupId: IdSchema.optional(),
      /** Only those that have not ended. */
      unfinished: z.literal(true).optional(),
    }),
    result: z
      .array(RunSchema.pick({ id: true, botId: true, conversationId: true, groupId: true, messageId: true, status: true }))
      .max(200),
  },
} as const satisfies MethodTable

const age = z.strictObject({ olderThanDays: z.int().min(1).max(36_500) })

/**
 * Without confirmed: true the clean-up is refused before its handler starts; the estimate takes
 * the age alone.
 */
export const RunRetentionMethods = {
  'runs.cleanupEstimate': {
    params: age,
    result: z.strictObject({ runs: countSchema, files: countSchema, bytes: countSchema, incomplete: z.boolean() }),
  },
  'runs.cleanup': {
    params: age.extend({ confirmed: z.literal(true) }),
    result: z.strictObject({
      runs: countSchema,
      events: countSchema,
      executions: countSchema,
      sessionFiles: countSchema,
      resultFiles: countSchema,
      freedBytes: countSchema.optional(),
    }),
  },
} as const satisfies MethodTable

const origin = z.literal('user').optional()
/**
 * A plain shape and not a schema, so that it can be spread into each strict object of the union
 * below.
 */
const failed = { botId: IdSchema, conversationId: IdSchema, failedRunId: IdSchema, origin }
/**
 * A subtask spreads only the shape above, so a model sent with it is an unknown key and is
 * refused.
 */
const withModel = { ...failed, model: ModelPreferenceSchema.optional(), thinkingLevel: ThinkingLevelSchema.optional() }
const started = z.strictObject({ runId: IdSchema, threadId: IdSchema.optional() })

/**
 * The source alone picks the object to check against: "group" without a taskId fails, though "dm"
 * needs none.
 */
export const RunsRetryMethods = {
  'runs.retry': {
    params: z.discriminatedUnion('source', [
      z.strictObject({ source: z.literal('dm'), ...withModel }),
      z.strictObject({ source: z.literal('group'), ...withModel, groupId: IdSchema, taskId: IdSchema }),
      /** Goes on with the model and the rights that the task was given. */
      z.strictObject({
        source: z.literal('subtask'),
        ...failed,
        taskId: IdSchema,
        expectedVersion: countSchema,
        /** The person has checked what the run may have done outside. */
        verifiedSideEffects: z.boolean().optional(),
      }),
    ]),
    result: started,
  },
} as const satisfies MethodTable

export const RunsResumeMethods = {
  'runs.resume': {
    params: z.strictObject({
      botId: IdSchema,
      conversationId: IdSchema,
      runId: IdSchema,
      origin,
      /** Raises the budget that stopped the run. */
      raiseBudget: z.literal(true).optional(),
    }),
    result: started,
  },
} as const satisfies MethodTable
