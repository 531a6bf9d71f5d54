import * as z from 'zod'

import { MessageSchema } from '../chat/message.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { ExecutionCheckpointSchema, TaskSummarySchema } from '../execution/task.ts'
import { TaskPageSchema } from '../execution/taskMethods.ts'
import { ModelOverrideSchema } from '../providers/modelReference.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { GroupTaskPageSchema, GroupTaskSchema, GroupTaskSummaryQuerySchema, GroupTaskSummarySchema } from './task.ts'

const group = z.strictObject({ groupId: IdSchema })
const task = group.extend({ taskId: IdSchema })

const MAX_PAGE = 50
const page = { before: IdSchema.optional(), limit: z.int().min(1).max(MAX_PAGE).optional() }

export const GroupTaskMethods = {
  /** The tasks of the current topic's threads, the newest first. */
  'groups.tasks': { params: GroupTaskPageSchema.extend({ groupId: IdSchema }), result: z.array(GroupTaskSchema).max(200) },
  'groups.tasks.summary': { params: GroupTaskSummaryQuerySchema, result: GroupTaskSummarySchema },
  /** What was said in the task's thread. */
  'groups.tasks.history': {
    params: task.extend(page),
    result: z.strictObject({ messages: z.array(MessageSchema).max(MAX_PAGE), nextBefore: IdSchema.nullable() }),
  },
  /** What the member handed on to runs of its own, and how far its work came. */
  'groups.tasks.execution': {
    params: task.extend(page),
    result: TaskPageSchema.extend({ checkpoint: ExecutionCheckpointSchema.nullable(), resultMessageId: IdSchema.nullable() }),
  },
  /** The same for all members, each with the group's task that it belongs to. */
  'groups.execution.tasks': {
    params: group.extend(page),
    result: z.strictObject({
      items: z.array(TaskSummarySchema.extend({ groupTaskId: IdSchema.nullable(), groupTaskTitle: z.string().nullable() })).max(MAX_PAGE),
      nextBefore: IdSchema.nullable(),
    }),
  },
  /** Null gives the task the model of its topic again. */
  'groups.taskModel.set': { params: z.strictObject({ taskId: IdSchema, override: ModelOverrideSchema.nullable() }), result: GroupTaskSchema },
  /** The person closes a task by hand. */
  'groups.tasks.resolve': {
    params: task.extend({
      status: z.enum(['done', 'cancelled']),
      summary: z.string().trim().min(1).check(maxLength(16_000)),
      /** The member's reply that holds what was wanted. */
      resultMessageId: IdSchema.optional(),
      confirmed: z.literal(true),
    }),
    result: GroupTaskSchema,
  },
} as const satisfies MethodTable

export const GroupTaskEvents = {
  /** A new or changed task. */
  'group.task': z.strictObject({ task: GroupTaskSchema }),
} as const satisfies EventTable
