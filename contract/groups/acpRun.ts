import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'

const MAX_RUNS = 512
const ids = z.array(IdSchema).max(MAX_RUNS)

/** What a prompt from an editor started in a group, and the handle to follow it by. */
export const AcpGroupRunReceiptSchema = z.strictObject({
  groupId: IdSchema,
  topicId: IdSchema,
  runId: IdSchema,
  assistantMessageId: IdSchema,
  cycleId: IdSchema,
  budgetRootRunId: IdSchema,
  runIds: ids.min(1),
})
export type AcpGroupRunReceipt = z.infer<typeof AcpGroupRunReceiptSchema>

export const AcpGroupSnapshotSchema = AcpGroupRunReceiptSchema.extend({
  state: z.enum([
    'running',
    'waiting_plan',
    'waiting_input',
    'paused',
    'limited',
    'failed',
    'cancelled',
    'completed',
  ]),
  activeRunIds: ids,
  conversationIds: ids,
  taskIds: ids,
  workflowRunIds: z.array(IdSchema).max(128),
  complete: z.boolean(),
  terminal: z.boolean(),
  /** Nothing that belongs to the prompt works any more. */
  drained: z.boolean(),
  failureCode: z.enum(['group_acp_failed', 'group_acp_stale', 'group_acp_cancelled']).optional(),
  runs: z
    .array(
      z.strictObject({ runId: IdSchema, botId: IdSchema, conversationId: IdSchema, status: z.string().check(maxLength(40)) }),
    )
    .max(MAX_RUNS),
})
export type AcpGroupSnapshot = z.infer<typeof AcpGroupSnapshotSchema>
