import * as z from 'zod'

import { UiNavigationSchema } from '../app/navigation.ts'
import { RoutineControlSchema } from '../routines/power.ts'

/** What the owner tells a running brain on the child's own channel. */
export const BrainControlSchema = z.discriminatedUnion('type', [
  ...RoutineControlSchema.options,
  z.strictObject({ type: z.literal('stop') }),
  /** The person has been told that closing the window leaves the service running. */
  z.strictObject({ type: z.literal('close-hint-shown') }),
  z.strictObject({ type: z.literal('login-item-state'), openAtLogin: z.boolean() }),
  /** Makes the pages show a place. */
  z.strictObject({ type: z.literal('navigate'), target: UiNavigationSchema }),
])
export type BrainControl = z.infer<typeof BrainControlSchema>
