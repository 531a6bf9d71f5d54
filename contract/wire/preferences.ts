import * as z from 'zod'

/** Whether the owner ends with the last window. */
export const ExitBehaviorSchema = z.enum(['stop', 'continue'])
export type ExitBehavior = z.infer<typeof ExitBehaviorSchema>

/** An empty record gives what a new installation has: routines go on when the window is closed. */
export const BackgroundPreferencesSchema = z.strictObject({
  exitBehavior: ExitBehaviorSchema.default('continue'),
  startAtLogin: z.boolean().default(false),
  showTrayWhenBackground: z.boolean().optional(),
  /** Set once the first start at login has been decided. */
  loginDefaultApplied: z.boolean().optional(),
})
export type BackgroundPreferences = z.infer<typeof BackgroundPreferencesSchema>

export const BackgroundPreferencesPatchSchema = z.strictObject({
  exitBehavior: ExitBehaviorSchema.optional(),
  startAtLogin: z.boolean().optional(),
  showTrayWhenBackground: z.boolean().optional(),
})
export type BackgroundPreferencesPatch = z.infer<typeof BackgroundPreferencesPatchSchema>
