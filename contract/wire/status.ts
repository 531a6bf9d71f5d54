import * as z from 'zod'

export const BrainStatusSchema = z.enum(['starting', 'ready', 'restarting', 'failed'])
export type BrainStatus = z.infer<typeof BrainStatusSchema>

/** Why no start can succeed before the person has done something. */
export const TerminalStartupReasonSchema = z.enum(['database_newer_than_app', 'database_unreadable'])
export type TerminalStartupReason = z.infer<typeof TerminalStartupReasonSchema>

/** What the owner tells its clients about the brain. */
export const BackgroundStatusSchema = z.strictObject({
  state: z.enum([...BrainStatusSchema.options, 'stopped']),
  /** Why the brain cannot start, once that is known. */
  reason: TerminalStartupReasonSchema.optional(),
})
export type BackgroundStatus = z.infer<typeof BackgroundStatusSchema>
