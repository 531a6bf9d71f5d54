import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { AcceptanceCheckSchema, DeliverableSchema, workKey } from '../skills/delivery.ts'
import { FolderIdSchema } from '../topics/folders.ts'
import { GroupRelativePathSchema } from './fileMethods.ts'
import { GROUP_PLAN_MAX_STEPS } from './plan.ts'
import { GroupWorkflowStepStatusSchema } from './workflow.ts'

const text = (length: number) => z.string().check(maxLength(length))
const someText = (length: number) => z.string().min(1).check(maxLength(length))

export const GroupTaskBriefStepSchema = z.strictObject({
  stepId: workKey,
  /** Its place in the plan, from 1. */
  index: z.int().min(1).max(GROUP_PLAN_MAX_STEPS),
  title: someText(200),
  ownerBotId: IdSchema,
  status: GroupWorkflowStepStatusSchema,
})

const { id, path, kind } = DeliverableSchema.shape

/** What a member is to do in one step of a plan, put together from what is stored. */
export const GroupTaskBriefSchema = z.strictObject({
  workflowRunId: IdSchema,
  step: GroupTaskBriefStepSchema,
  total: z.int().min(1).max(GROUP_PLAN_MAX_STEPS),
  /** In the coordinator's words; null for a step that runs a skill. */
  task: text(8000).nullable(),
  skill: text(200).nullable(),
  /** The steps that this one waits for, and those that wait for it. */
  previous: z.array(GroupTaskBriefStepSchema).max(GROUP_PLAN_MAX_STEPS - 1),
  next: z.array(GroupTaskBriefStepSchema).max(GROUP_PLAN_MAX_STEPS - 1),
  inputFiles: z.array(z.strictObject({ path: someText(200), from: GroupTaskBriefStepSchema })).max(40),
  /** The same for every step. */
  inputs: z.array(z.strictObject({ name: someText(200), kind: z.enum(['folder', 'file', 'text']), value: text(16_000) })).max(12),
  deliverables: z
    .array(
      z.strictObject({
        id, path, kind,
        delivered: z.boolean(),
        deliveredAt: datetime.nullable(),
        /** Where the group's files show it. */
        open: z.strictObject({ folderId: FolderIdSchema, path: GroupRelativePathSchema }).nullable(),
      }),
    )
    .max(10),
  acceptance: z
    .array(
      z.strictObject({
        id: workKey,
        check: AcceptanceCheckSchema,
        text: text(300).nullable(),
        /** The path of the file that is examined. */
        deliverable: text(200).nullable(),
        by: z.enum(['program', 'person']),
        state: z.enum(['pending', 'pass', 'fail', 'waiting']),
      }),
    )
    .max(20),
  folder: z.strictObject({ path: someText(4096), label: someText(4096) }),
  /** "own": the step writes into a working copy, which is merged once its checks pass. */
  workspace: z.enum(['own', 'shared']),
})
export type GroupTaskBrief = z.infer<typeof GroupTaskBriefSchema>

export const GroupBriefMethods = {
  /** Null for a task that is no step of a plan. */
  'groups.tasks.brief': { params: z.strictObject({ groupId: IdSchema, taskId: IdSchema }), result: GroupTaskBriefSchema.nullable() },
} as const satisfies MethodTable
