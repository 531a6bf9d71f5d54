import * as z from 'zod'

export const BrainStatusSchema = z.enum(['starting', 'ready', 'restarting', 'failed'])
export type BrainStatus = z.infer<typeof BrainStatusSchema>

/** What the owner tells its clients about the brain. */
export const BackgroundStatusSchema = z.strictObject({
  state: z.enum([...BrainStatusSchema.options, 'stopped']),
  /** Why the brain cannot start, once that is known. */
  reason: z.literal('database_newer_than_app').optional(),
})
export type BackgroundStatus = z.infer<typeof BackgroundStatusSchema>
