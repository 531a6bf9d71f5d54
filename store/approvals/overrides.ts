/*
 * Turns stored text into checked permission overrides, and falls back on asking where the text
 * can't be read.
 */
import { type BotPermissionOverrides, BotPermissionOverridesSchema, PermissionOverridesSchema } from '#contract/permissions/settings.ts'

import type { SqlValue } from '../base/database.ts'
import { readFields } from '../base/readable.ts'
import { readText } from '../base/rows.ts'

/**
 * The keys come from the schema itself, so a category added there is asked about without a change
 * here.
 */
const careful = {
  ...Object.fromEntries(Object.keys(PermissionOverridesSchema.shape).map((category) => [category, 'ask'])),
  confirmEverySend: true,
}

/** Whatever a newer version has decided about a category, this one asks the person. */
export function readOverrides(text: SqlValue | undefined, onUnreadable: (field: string) => void): BotPermissionOverrides {
  const stored = readText(text)
  if (typeof stored === 'object' && stored !== null) {
    return readFields(BotPermissionOverridesSchema, { ...stored }, careful, (field) => onUnreadable(`permissionOverrides.${field}`))
  }
  // A value that is no object has no fields to keep, so the whole careful set is given.
  onUnreadable('permissionOverrides')
  return BotPermissionOverridesSchema.parse(careful)
}
