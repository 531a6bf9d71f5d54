import * as z from 'zod'

import { AvatarImageSchema } from '../common/avatar.ts'
import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { DefaultModelSchema } from '../providers/modelReference.ts'
import { ChatFontSizeSchema, LanguageSettingSchema, ThemeSettingSchema } from './appearance.ts'
import { LIVE_ISLAND_KINDS, LiveIslandContentSchema, LiveIslandKindSchema } from './liveIsland.ts'
import {
  LocalServiceExceptionsSchema,
  OutsideCommandExceptionsSchema,
  OutsideCommandPatternsSchema,
  SystemServiceExceptionsSchema,
  WritePathExceptionsSchema,
} from './sandboxExceptions.ts'

const commandLogRetention = z.strictObject({
  days: z.int().min(1).max(3_650),
  megabytes: z.int().min(1).max(10_000),
})

const costUsd = z.number().min(0).max(100)

/** The preferences of the whole application. */
export const SettingsSchema = z.strictObject({
  language: LanguageSettingSchema,
  theme: ThemeSettingSchema,
  chatFontSize: ChatFontSizeSchema.optional(),
  userAvatar: AvatarImageSchema.nullable().optional(),
  onboardingCompleted: z.boolean(),

  /** For new Bots; null when none is chosen. */
  defaultModel: DefaultModelSchema.nullable().optional(),
  /** For auxiliary work; null follows the default model. */
  auxiliaryModel: DefaultModelSchema.pick({ provider: true, id: true }).nullable().optional(),
  /** The Bot that a new editor session talks to. */
  acpDefaultBotId: IdSchema.nullable().optional(),

  backgroundCommandLimitMinutes: z.int().min(30).max(1_440).optional(),
  /** By Bot. */
  commandLogRetention: z.record(IdSchema, commandLogRetention).optional(),

  memoryDreamEnabled: z.boolean().optional(),
  memoryDreamLocalOnly: z.boolean().optional(),
  /** Of one consolidation run. */
  memoryDreamCostUsd: costUsd.optional(),
  memoryExtractionDailyCostUsd: costUsd.optional(),
  /** Takes the place of the cost cap for models without a known price. */
  memoryExtractionDailyTokens: z.int().min(0).max(100_000_000).optional(),

  liveIsland: z.boolean().optional(),
  liveIslandContent: LiveIslandContentSchema.optional(),
  /** Still sent by earlier versions; accepted and ignored. */
  liveIslandWhen: z.enum(['always', 'background']).optional(),
  liveIslandKinds: z
    .array(LiveIslandKindSchema)
    .max(LIVE_ISLAND_KINDS.length)
    .refine((kinds) => new Set(kinds).size === kinds.length)
    .optional(),

  openAtLogin: z.boolean(),
  showTrayIcon: z.boolean(),
  closeToTrayHintShown: z.boolean(),

  browserExtensionPreference: z.enum(['user', 'bot']).optional(),

  /** On Windows: commands approved by themselves may run without isolation. */
  yoloUnisolatedCommands: z.boolean().optional(),
  yoloUnisolatedCommandsAt: datetime.nullable().optional(),
  /** A blocked command is never offered a run outside the sandbox. */
  strictSandbox: z.boolean().optional(),
  sandboxOutsideCommands: OutsideCommandPatternsSchema.optional(),
  sandboxAutoOutsideCommands: OutsideCommandExceptionsSchema.optional(),
  sandboxAutoWritePaths: WritePathExceptionsSchema.optional(),
  sandboxAutoSystemServices: SystemServiceExceptionsSchema.optional(),
  sandboxAutoLocalServices: LocalServiceExceptionsSchema.optional(),

  personalTodoView: z.enum(['list', 'calendar']).optional(),
  personalTodoStatuses: z.array(z.enum(['open', 'done'])).min(1).max(2).optional(),
})
export type Settings = z.infer<typeof SettingsSchema>

/** What a writer changes: each key's whole value. */
export const SettingsPatchSchema = SettingsSchema.partial()
  .extend({
    /** Gives the default model of the same patch to the main Bot, too. */
    initializeMainBot: z.literal(true).optional(),
  })
  .refine(({ initializeMainBot, defaultModel }) => !initializeMainBot || defaultModel != null)
export type SettingsPatch = z.infer<typeof SettingsPatchSchema>
