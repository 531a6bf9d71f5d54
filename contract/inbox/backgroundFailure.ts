import * as z from 'zod'

import { nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

/** Work in the background that keeps failing for one reason. */
export const BackgroundFailureSchema = z.strictObject({
  task: z.enum(['memory_extraction', 'memory_organization', 'routine_run', 'skill_runtime', 'builtin_update']),
  /** What the task ran for; a routine's id, for instance. */
  subject: z.string(),
  subjectName: nameSchema.optional(),
  reasonCode: z.string().trim().min(1).check(maxLength(100)),
  /** Failures in a row. */
  streak: z.int().positive(),
  firstFailedAt: datetime,
  lastFailedAt: datetime,
})
export type BackgroundFailure = z.infer<typeof BackgroundFailureSchema>
