import * as z from 'zod'

import { SettingsSchema } from '../settings/settings.ts'
import { TerminalStartupReasonSchema } from '../wire/status.ts'
import { BackgroundBrainReplySchema } from './background.ts'
import { BrainStartupProgressSchema } from './bootstrap.ts'

/** What the brain tells its owner on its own channel, besides its answers about sleep. */
export const BrainReportSchema = z.discriminatedUnion('type', [
  BrainStartupProgressSchema,
  z.strictObject({ type: z.literal('startup-failed'), reason: TerminalStartupReasonSchema }),
  z.strictObject({ type: z.literal('ready') }),
  /** At the start and after every change. */
  z.strictObject({ type: z.literal('settings'), settings: SettingsSchema }),
  BackgroundBrainReplySchema,
])
export type BrainReport = z.infer<typeof BrainReportSchema>
