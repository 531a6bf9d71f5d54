import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { OwnerLifecycleSchema } from '../wire/ownerState.ts'

/** How far the owner has come, shown while the window waits for it. */
export const StartupProgressEventSchema = z.strictObject({
  lifecycle: OwnerLifecycleSchema,
  /** The brain's latest phase, null until it names one. */
  phase: z.string().min(1).check(maxLength(64)).nullable(),
})
export type StartupProgressEvent = z.infer<typeof StartupProgressEventSchema>
