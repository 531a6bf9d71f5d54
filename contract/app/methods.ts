import * as z from 'zod'

import { BotPatchSchema, BotSchema } from '../bots/bot.ts'
import { noParams } from '../common/entries.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { SettingsPatchSchema, SettingsSchema } from '../settings/settings.ts'
import { NetworkProxyConfigSchema, NetworkProxySetSchema, NetworkProxyTestSchema } from './network.ts'
import { platformSchema } from './profile.ts'

export const AppInfoSchema = z.strictObject({
  /** The running build. */
  version: nameSchema,
  platform: platformSchema,
  /** As the settings show it. */
  dataDir: nameSchema,
  veskVersion: nameSchema,
})
export type AppInfo = z.infer<typeof AppInfoSchema>

export const AppStorageSchema = z.strictObject({
  totalBytes: countSchema,
  categories: z.strictObject({
    databaseBytes: countSchema,
    botsAndMediaBytes: countSchema,
    runtimesBytes: countSchema,
    logsAndCacheBytes: countSchema,
    otherBytes: countSchema,
  }),
  /** The measurement did not cover everything. */
  truncated: z.boolean(),
})
export type AppStorage = z.infer<typeof AppStorageSchema>

const botUpdate = BotPatchSchema.extend({
  botId: IdSchema,
  /** Applies the change only while the Bot's norms are these. */
  expectedNorms: z.string().check(maxLength(20_000)).optional(),
})

/** What the application itself adds to the areas' tables. */
export const AppMethods = {
  'app.getInfo': { params: noParams, result: AppInfoSchema },
  'app.openDataDir': { params: noParams, result: z.null() },
  'app.storageInfo': { params: noParams, result: AppStorageSchema },
  'network.getConfig': { params: noParams, result: NetworkProxyConfigSchema },
  'network.setConfig': { params: NetworkProxySetSchema, result: NetworkProxyConfigSchema },
  'network.test': { params: noParams, result: NetworkProxyTestSchema },
  'settings.get': { params: noParams, result: SettingsSchema },
  'settings.set': { params: SettingsPatchSchema, result: SettingsSchema },
  'bots.list': {
    params: PageSchema.extend({ includeArchived: z.boolean().optional() }).optional(),
    result: z.array(BotSchema),
  },
  'bots.update': { params: botUpdate, result: BotSchema },
} as const satisfies MethodTable
