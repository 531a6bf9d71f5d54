import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import { datetime } from '../common/time.ts'
import { ModelOverrideSchema } from '../providers/modelReference.ts'
import { AgentErrorCodeSchema } from '../runs/errorCode.ts'
import { workKey } from '../skills/delivery.ts'
import { GroupTaskHandoffSchema } from './handoff.ts'

/** What a task is doing now. */
const activity = z.strictObject({
  state: z.enum(['open', 'running', 'waiting', 'paused', 'error']),
  waitingForBotId: IdSchema.optional(),
  waitingForUser: z.boolean().optional(),
  /** Sub-tasks that it started. */
  waitingForChildren: z.boolean().optional(),
  /** Tasks that it gave to other members. */
  waitingForTasks: z.boolean().optional(),
  failure: z.strictObject({ runId: IdSchema, code: AgentErrorCodeSchema }).optional(),
  /** What was read outgrew the context; the plan's step can be run again. */
  stop: z
    .strictObject({
      code: z.literal('context_full'),
      reading: z.string().check(maxLength(300)).optional(),
      workflowRunId: IdSchema.optional(),
      stepId: workKey.optional(),
    })
    .optional(),
})

/** Who asked for a task: the coordinator while it handled a message, or the person. */
export const GroupTaskOriginSchema = z.enum(['user', 'coordinator'])
export type GroupTaskOrigin = z.infer<typeof GroupTaskOriginSchema>

const source = z.strictObject({
  kind: z.enum([...GroupTaskOriginSchema.options, 'unknown']),
  messageId: IdSchema.nullable(),
  conversationId: IdSchema.nullable(),
  /** The message whose handling created this task and its siblings. */
  batchMessageId: IdSchema.nullable(),
  parentTaskId: IdSchema.nullable().optional(),
  createdAt: datetime.nullable(),
  /** The message still exists. */
  available: z.boolean(),
})

export const GroupTaskStatusSchema = z.enum(['open', 'done', 'cancelled'])
export type GroupTaskStatus = z.infer<typeof GroupTaskStatusSchema>

/** Work that a group's coordinator gave to one member, with a thread of its own. */
export const GroupTaskSchema = z.strictObject({
  id: IdSchema,
  groupId: IdSchema,
  threadConversationId: IdSchema,
  assigneeBotId: IdSchema,
  createdByBotId: IdSchema,
  modelOverride: ModelOverrideSchema.optional(),
  executionMode: z.enum(['serial', 'parallel']).optional(),
  title: z.string().trim().min(1).check(maxLength(200)),
  instructions: z.string().min(1).check(maxLength(16_000)),
  status: GroupTaskStatusSchema,
  summary: z.string().check(maxLength(16_000)).nullable(),
  createdAt: datetime,
  finishedAt: datetime.nullable(),
  /** Set when a plain reply closed the task, which then stays out of the lists. */
  quietAt: datetime.nullable().optional(),
  activity: activity.optional(),
  source: source.optional(),
  handoff: GroupTaskHandoffSchema.optional(),
})
export type GroupTask = z.infer<typeof GroupTaskSchema>

export const GroupTaskPageSchema = PageSchema.extend({
  status: GroupTaskStatusSchema.optional(),
  origin: GroupTaskOriginSchema.optional(),
  section: z.enum(['open', 'closed']).optional(),
})
export type GroupTaskPage = z.infer<typeof GroupTaskPageSchema>

const MAX_SUMMARY = 200

export const GroupTaskSummaryQuerySchema = z.strictObject({
  groupId: IdSchema,
  origin: GroupTaskOriginSchema.optional(),
  /** The messages on the screen. */
  messageIds: z.array(IdSchema).max(MAX_SUMMARY).optional(),
})
export type GroupTaskSummaryQuery = z.infer<typeof GroupTaskSummaryQuerySchema>

/** How many tasks a group's current topic has, and what came of the messages that were asked about. */
export const GroupTaskSummarySchema = z.strictObject({
  openCount: countSchema,
  closedCount: countSchema,
  /** The tasks, or the steps of the plan, that a message led to. */
  batches: z.array(z.strictObject({ messageId: IdSchema, count: countSchema, done: countSchema })).max(MAX_SUMMARY),
  /** The members that a message asked for help. */
  collaborations: z
    .array(
      z.strictObject({
        messageId: IdSchema,
        targetBotId: IdSchema,
        runId: IdSchema,
        threadId: IdSchema.nullable(),
        status: z.enum(['queued', 'running', 'done', 'error', 'aborted']),
      }),
    )
    .max(MAX_SUMMARY),
})
export type GroupTaskSummary = z.infer<typeof GroupTaskSummarySchema>
