/*
 * Turns a flat run of audit entries into one section for each calendar day, with a readable
 * heading, and folds neighbours that would read the same into one group. Entries keep the order
 * they come in, and a day stands where its first entry does, so newest first in gives newest day
 * first out.
 */
import type { AuditEntry } from '#contract/audit/entry.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import { dayOf } from '../common/timeLabels.ts'
import { auditResult } from '../wording/audit/result.ts'
import { auditSummary } from '../wording/audit/summary.ts'

export interface ActivityDay {
  label: string
  /** Entries that say the same, one after the other, stand together. */
  groups: readonly (readonly AuditEntry[])[]
}

const dates = (['zh', 'en'] as const).map((language) => [language, new Intl.DateTimeFormat(language, { year: 'numeric', month: 'short', day: 'numeric' })] as const)
const formats = new Map<Language, Intl.DateTimeFormat>(dates)

export function activityDays(entries: readonly AuditEntry[], language: Language, t: Translator, today: string): ActivityDay[] {
  const yesterday = new Date(today)
  yesterday.setDate(yesterday.getDate() - 1)
  return [...Map.groupBy(entries, ({ at }) => dayOf(new Date(at)))].map(([day, all]) => {
    // A language without a formatter falls back to the bare day key.
    const date = formats.get(language)?.format(new Date(day)) ?? day
    const label = day === today ? t('workspace.topicGroup.today') : day === dayOf(yesterday) ? t('activity.yesterday') : date
    return { label, groups: foldRepeats(all, t) }
  })
}

function foldRepeats(entries: readonly AuditEntry[], t: Translator): AuditEntry[][] {
  const groups: AuditEntry[][] = []
  let last: string | undefined
  for (const entry of entries) {
    const { text, tone } = auditResult(entry, t)
    // As a JSON array the parts keep their borders: 'ab' with 'c' and 'a' with 'bc' give different
    // keys.
    const key = JSON.stringify([entry.kind, entry.botId, entry.detail.actor, auditSummary(entry, t), text, tone])
    // Compared with the entry just before only: A, A, B, A becomes [A, A], [B], [A].
    if (key === last) groups.at(-1)?.push(entry)
    else groups.push([entry])
    last = key
  }
  return groups
}
