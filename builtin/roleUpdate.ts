import type { Bot } from '#contract/bots/bot.ts'
import type { BuiltinChange } from '#contract/builtin/update.ts'
import { type Category, CategorySchema, type Level } from '#contract/permissions/category.ts'

import { normsText, type Role } from './role.ts'

export interface ChangedLevel {
  category: Category
  /** Absent where the Bot followed the person's general settings. */
  from?: Level | undefined
  to: Level
}

/** What a Bot that was made from an earlier version of its role would get from the newest one. */
export interface RoleUpdate {
  norms?: { from: string; to: string } | undefined
  levels: readonly ChangedLevel[]
  /** What the newest version has differently too, but the person has made their own. */
  kept: readonly BuiltinChange[]
}

/**
 * The released versions tell what the person changed: whatever a Bot has as one of them had it follows the newest. A level
 * that the newest version decides nothing about any more stays as it is.
 */
export function roleUpdate({ versions }: Role, fromVersion: number, bot: Pick<Bot, 'norms' | 'permissionOverrides'>): RoleUpdate {
  const known = versions.slice(fromVersion - 1)
  const [first = versions[0]] = known
  const last = known.at(-1) ?? first
  const kept: BuiltinChange[] = []

  const now = bot.norms ?? ''
  const language = (['zh', 'en'] as const).find((each) => known.some((version) => normsText(version.norms[each]) === now))
  const next = normsText(last.norms[language ?? 'en'])
  const norms = language && next !== now ? { from: now, to: next } : undefined
  if (!language && next !== normsText(first.norms.en)) kept.push({ item: 'norms', action: 'keep', reason: now === '' ? 'removed' : 'changed' })

  const levels: ChangedLevel[] = []
  for (const category of CategorySchema.options) {
    const from = bot.permissionOverrides?.[category]
    const to = last.permissions[category]
    if (from === to || first.permissions[category] === to) continue
    const line = { item: 'permission', category, from, to } as const
    if (to === undefined) kept.push({ ...line, action: 'keep', reason: 'dropped' })
    else if (known.some(({ permissions }) => permissions[category] === from)) levels.push({ category, from, to })
    else kept.push({ ...line, action: 'keep', reason: from === undefined ? 'removed' : 'changed' })
  }
  return { norms, levels, kept }
}
