import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { type Category, LevelSchema } from './category.ts'
import { NetworkSettingsSchema } from './network.ts'
import { SshHostsSettingsSchema } from './sshHosts.ts'

const perCategory = <Schema extends z.ZodType>(level: Schema) =>
  ({
    run_command: level,
    connector: level,
    computer: level,
    read_file: level,
    list_dir: level,
    write_file: level,
    read_ai_config: level,
    read_messages: level,
    send_out: level,
    web: level,
    agent_delegation: level,
    bot_management: level,
    work_dispatch: level,
    vesk_repair: level,
    settings_change: level,
  }) satisfies Record<Category, Schema>

/** For categories that settings saved before them leave out. */
const laterLevel = LevelSchema.default('ask')

export const PermissionLevelsSchema = z.strictObject({
  ...perCategory(LevelSchema),
  connector: laterLevel,
  agent_delegation: laterLevel,
  bot_management: laterLevel,
  work_dispatch: laterLevel,
  vesk_repair: laterLevel,
  settings_change: laterLevel,
})
export type PermissionLevels = z.infer<typeof PermissionLevelsSchema>

/** What a Bot or a group decides differently from the global settings. */
export const PermissionOverridesSchema = z.strictObject(perCategory(LevelSchema.optional()))
export type PermissionOverrides = z.infer<typeof PermissionOverridesSchema>

export const BotPermissionOverridesSchema = PermissionOverridesSchema.extend({
  network: NetworkSettingsSchema.optional(),
  /** Every outward send of this Bot asks the person, whatever else would allow it. */
  confirmEverySend: z.literal(true).optional(),
})
export type BotPermissionOverrides = z.infer<typeof BotPermissionOverridesSchema>

export const IsolationSchema = z.strictObject({
  /** Commands run isolated. */
  available: z.boolean(),
  reason: z.string().min(1).optional(),
  windowsYoloConsent: z.boolean().optional(),
})
export type Isolation = z.infer<typeof IsolationSchema>

const commandSettings = {
  /** Folders added to the PATH of commands. */
  pathEntries: z.array(z.string().min(1)).max(200).optional(),
  dockerRuntime: z.enum(['disabled', 'orbstack', 'desktop', 'engine']).optional(),
  sshHosts: SshHostsSettingsSchema.optional(),
}

export const PermissionsSettingsSchema = z.strictObject({
  levels: PermissionLevelsSchema,
  network: NetworkSettingsSchema,
  ...commandSettings,
})
export type PermissionsSettings = z.infer<typeof PermissionsSettingsSchema>

/** The settings of one scope: a Bot, a group or, with neither, the whole installation. */
export const PermissionsSchema = PermissionsSettingsSchema.extend({
  isolation: IsolationSchema,
  botId: IdSchema.optional(),
  groupId: IdSchema.optional(),
  overrides: BotPermissionOverridesSchema.optional(),
  /** The global settings with the overrides applied. */
  effective: PermissionsSettingsSchema.optional(),
})
export type Permissions = z.infer<typeof PermissionsSchema>

/** A change of one scope's settings; null takes an override back. */
export const PermissionsSetSchema = z
  .strictObject({
    botId: IdSchema.optional(),
    groupId: IdSchema.optional(),
    levels: z.strictObject(perCategory(LevelSchema.nullable().optional())).optional(),
    network: NetworkSettingsSchema.partial().nullable().optional(),
    ...commandSettings,
  })
  .refine(({ botId, groupId }) => !botId || !groupId, 'Choose one permission scope')
export type PermissionsSet = z.infer<typeof PermissionsSetSchema>
