import * as z from 'zod'

import { SettingsSchema } from '../settings/settings.ts'
import { BackgroundBrainReplySchema } from './background.ts'
import { BrainStartupProgressSchema } from './bootstrap.ts'

/** What the brain tells its owner on its own channel, besides its answers about sleep. */
export const BrainReportSchema = z.discriminatedUnion('type', [
  BrainStartupProgressSchema,
  /** No start can succeed before the application is updated. */
  z.strictObject({ type: z.literal('startup-failed'), reason: z.literal('database_newer_than_app') }),
  z.strictObject({ type: z.literal('ready') }),
  /** At the start and after every change. */
  z.strictObject({ type: z.literal('settings'), settings: SettingsSchema }),
  BackgroundBrainReplySchema,
])
export type BrainReport = z.infer<typeof BrainReportSchema>
