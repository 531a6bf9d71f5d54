import * as z from 'zod'

import type { Message } from '../chat/message.ts'
import { recordedFact } from '../chat/usage.ts'
import { maxLength } from '../common/maxLength.ts'
import { ExecutionStallSchema } from './todo.ts'

/** Why a reply stopped before its work was done, kept in its usage as `executionPause`. A question has a form of its own. */
const ExecutionPauseSchema = z.object({
  reason: z.enum([
    'approval', 'checkpoint', 'blocked', 'needs_user', 'no_progress', 'round_limit', 'check_blocked', 'review', 'waiting_tasks', 'awaiting_reply', 'review_summary',
  ]),
  summary: z.string().check(maxLength(500)).optional().catch(undefined),
  /** The approval that was waited for counts no longer. */
  superseded: z.boolean().optional().catch(undefined),
  stall: ExecutionStallSchema.optional().catch(undefined),
  observation: z.string().optional().catch(undefined),
  /** How long an approval was waited for. */
  durationMs: z.number().optional().catch(undefined),
  /** The group's plan that was made, which is shown by itself. */
  groupPlanId: z.string().optional().catch(undefined),
})
export type ExecutionPause = z.infer<typeof ExecutionPauseSchema>

export function executionPause(message: Pick<Message, 'role' | 'usage'>): ExecutionPause | undefined {
  if (message.role !== 'assistant' || recordedFact(message, 'quietChat') === true) return undefined
  return ExecutionPauseSchema.safeParse(recordedFact(message, 'executionPause')).data
}
