/*
 * Condenses a sidebar entry, its Bot or group and the latest summary into one plain row. The key
 * decides which of the two maps is consulted, and whatever is absent falls back to the next source
 * or leaves its field out.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { SidebarEntry } from '#contract/sidebar/sidebar.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { ConversationSummary } from '../base/summaries.ts'
import { snapshotLook, snapshotMembers } from '../kit/snapshotLook.ts'
import { runErrorText } from './failureText.ts'
import { firstSentence, messagePreview } from './preview.ts'

/** A conversation as a row of the sidebar shows it, now or at the next start. */
export type SnapshotEntry = StartupSnapshot['entries'][number]

export const MAX_NAME = 200

const events = { background_finished: 'background.finished', background_restart: 'background.restarted' } as const

export function snapshotEntry(
  { conversationKey: key, unread, pinnedAt, groupId: sectionId }: SidebarEntry,
  bots: ReadonlyMap<string, Bot>,
  groups: ReadonlyMap<string, Group>,
  summary: ConversationSummary | undefined,
  t: Translator,
): SnapshotEntry {
  // "group:abc" gives kind "group" and id "abc"; a key of another kind is looked up among the
  // Bots.
  const [kind, id = ''] = key.split(':')
  const isGroup = kind === 'group'
  const group = isGroup ? groups.get(id) : undefined
  const bot = isGroup ? undefined : bots.get(id)
  // A paused group hides its failure altogether: the row says that it is paused and carries no
  // `failed` mark.
  const failed = group?.paused ? undefined : summary?.failed
  // An event outranks the message text. Only a missing preview falls through to the description or
  // announcement; an empty one stays empty.
  const said = summary?.event ? t(events[summary.event]) : messagePreview(summary?.preview ?? bot?.description ?? group?.announcement ?? '')
  const problem = failed === undefined ? undefined : t('workspace.failedPreview', { reason: firstSentence(runErrorText(failed, t)) })
  const preview = group?.paused ? t('workspace.groupPaused') : (problem ?? said)
  const time = isoTime(summary?.updatedAt ?? bot?.updatedAt ?? group?.updatedAt)
  return {
    key,
    name: (group?.name ?? bot?.name ?? 'Vesk Bot').slice(0, MAX_NAME),
    unread,
    preview: preview.slice(0, MAX_NAME),
    ...(time && { time }),
    ...(pinnedAt && { pinned: true }),
    ...(bot?.isMain && { main: true }),
    ...(sectionId && { sectionId }),
    ...(failed !== undefined && { failed: true }),
    ...(isGroup ? snapshotMembers((group?.members ?? []).map(({ botId }) => bots.get(botId))) : { avatar: snapshotLook(bot) }),
  }
}

/** In the one form that is stored; nothing for what is no time. */
export function isoTime(value: string | undefined): string | undefined {
  // NaN makes an invalid date, whereas undefined must not reach `toISOString`, which throws on
  // invalid dates.
  const time = new Date(value ?? NaN)
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString()
}
