/*
 * Turns one change to a role into a line of text: the category with its old and new level for a
 * permission, a fixed sentence for the rest.
 */
import type { BuiltinChange } from '#contract/builtin/update.ts'
import { LevelSchema } from '#contract/permissions/category.ts'
import type { Translator } from '#contract/text/translator.ts'

import { roleCategories } from './permissionItems.ts'

/** What becomes of one thing that a role decides. */
export function changeLine({ item, category, from, to, reason }: BuiltinChange, t: Translator): string {
  // Looking the category up in the known ones narrows it to those that have a text. An unknown or
  // absent one leaves the place empty instead of asking for a missing key.
  const known = roleCategories.find((each) => each === category)
  const text =
    item === 'permission'
      ? t('builtin.update.line.permission', { category: known ? t(`permissions.category.${known}`) : '', from: levelText(from, t), to: levelText(to, t) })
      : t('builtin.update.line.norms')
  return reason ? `${text} · ${t(`builtin.update.reason.${reason}`)}` : text
}

/** Where nothing is decided, the general settings hold. */
function levelText(value: string | undefined, t: Translator): string {
  // A value that the schema refuses gives no data and reads like an absent one: undefined to 'ask'
  // becomes the general text followed by the text for 'ask'.
  const level = LevelSchema.safeParse(value).data
  return t(level ? `permissions.level.${level}` : 'builtin.update.general')
}
