/*
 * Translates between a row of `bots` and a Bot record. Reading goes through `botColumns` and
 * `parseBot`, which replaces single unreadable fields and reports them; writing goes through
 * `botValues`. The two directions must mirror each other, because an update compares the
 * `botValues` of the old and the new record to find the columns to write.
 */
import { type Bot, BotSchema } from '#contract/bots/bot.ts'

import { readOverrides } from '../approvals/overrides.ts'
import { readFields } from '../base/readable.ts'
import { columns, defined, json, readText, type Row, type Values } from '../base/rows.ts'

export const avatarKey = (botId: string): string => `avatar:bot:${botId}`

/**
 * The picture lies in `settings`, under the key that `avatarKey` builds, so both spellings of the
 * prefix must stay equal. The sub-select names `bots.id`: whatever stands in FROM has to be called
 * `bots`.
 */
export const botColumns = `${columns(
  'id',
  'name',
  'isMain',
  'avatarShape',
  'avatarColor',
  'avatarEyes',
  'modelProvider',
  'modelId',
  'thinkingLevel',
  'thinkingPreference',
  'systemPrompt',
  'createdAt',
  'updatedAt',
  'permissionOverrides',
  'description',
  'memoryMode',
  'memoryExtraction',
  'archivedAt',
  'category',
  'imageMode',
  'roleId',
  'roleVersion',
  'norms',
  'quickPrompts',
  'reviewBotId',
  'autoReview',
  'kind',
  'defaultVideoModel',
)}, (SELECT value FROM settings WHERE key = 'avatar:bot:' || bots.id) AS avatarImage`

/** Fields that a Bot didn't have when it was made stay out of its record. */
export function parseBot({ roleId, roleVersion, ...row }: Row, onUnreadable: (field: string) => void): Bot {
  // A column that is NULL, empty or 0 for "not set" becomes undefined here, and `defined` then
  // drops the key. Damaged JSON ends the same way through `readText`.
  return readFields(
    BotSchema,
    defined({
      ...row,
      isMain: row.isMain === 1,
      permissionOverrides: readOverrides(row.permissionOverrides, onUnreadable),
      memoryExtraction: row.memoryExtraction === 1,
      imageMode: row.imageMode ?? undefined,
      role: roleId !== null && roleVersion !== null ? { id: roleId, version: roleVersion } : undefined,
      norms: row.norms || undefined,
      quickPrompts: readText(row.quickPrompts),
      reviewBotId: row.reviewBotId ?? undefined,
      autoReview: row.autoReview === 1 || undefined,
      kind: row.kind ?? undefined,
      defaultVideoModel: readText(row.defaultVideoModel),
      avatarImage: readText(row.avatarImage),
    }),
    fallbacks,
    onUnreadable,
  )
}

/**
 * Used for a field whose stored value the schema rejects, such as a thinking level "deep", which
 * reads as "off". A rejected field that isn't listed here is left out of the record instead.
 */
const fallbacks = { thinkingLevel: 'off', thinkingPreference: null, category: 'chat', memoryMode: 'ask', modelProvider: null, modelId: null }

/** The columns that can change after a Bot was made. */
export function botValues(bot: Bot): Values {
  // `id`, `createdAt` and `kind` are missing because they stay fixed, and `avatarImage` because it
  // has no column. Objects and lists are turned into text, so that two results can be compared
  // field by field with `!==`.
  return {
    name: bot.name,
    isMain: bot.isMain,
    avatarShape: bot.avatarShape,
    avatarColor: bot.avatarColor,
    avatarEyes: bot.avatarEyes,
    modelProvider: bot.modelProvider,
    modelId: bot.modelId,
    thinkingLevel: bot.thinkingLevel,
    thinkingPreference: bot.thinkingPreference,
    systemPrompt: bot.systemPrompt,
    updatedAt: bot.updatedAt,
    permissionOverrides: JSON.stringify(bot.permissionOverrides ?? {}),
    description: bot.description ?? '',
    memoryMode: bot.memoryMode ?? 'auto',
    memoryExtraction: bot.memoryExtraction ?? true,
    archivedAt: bot.archivedAt,
    category: bot.category,
    imageMode: bot.imageMode,
    roleId: bot.role?.id,
    roleVersion: bot.role?.version,
    norms: bot.norms ?? '',
    quickPrompts: bot.quickPrompts?.length ? JSON.stringify(bot.quickPrompts) : null,
    reviewBotId: bot.reviewBotId,
    autoReview: bot.autoReview ?? false,
    defaultVideoModel: json(bot.defaultVideoModel),
  }
}
