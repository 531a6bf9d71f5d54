import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

/** Work that the lead Bot gave away ran on another model than first chosen. */
export const DispatchModelSwitchSchema = z.strictObject({
  from: z.string().min(1).check(maxLength(401)),
  to: z.string().min(1).check(maxLength(401)),
  reason: z.string().regex(/^[a-z0-9_]{1,64}$/),
})
export type DispatchModelSwitch = z.infer<typeof DispatchModelSwitchSchema>
