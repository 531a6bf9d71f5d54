/*
 * Ties the texts of the first frame to one list of keys, from which the key type, the schema and
 * the pick all follow, so a key added there reaches all three. Picking does not report gaps; only
 * parsing the picked tables with the schema does.
 */
import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import type { TextKey } from '../text/dictionary.ts'

/** The texts of the first frame, which the page shows before it has loaded its own. */
export const STARTUP_LABEL_KEYS = [
  'activity.routines',
  'appMenu.profile',
  'appMenu.title',
  'attachments.menu',
  'audit.title',
  'brain.starting',
  'chat.inputHint',
  'chat.noMoreHistory',
  'chat.placeholder',
  'chat.send',
  'chat.sendOptions',
  'chat.you',
  'common.search',
  'sidebar.chats',
  'sidebar.mainBot',
  'startup.cached',
  'startup.connecting',
  'startup.connectingPhase',
  'startup.readonly',
  'startup.refreshing',
  'startup.startingPhase',
  'startup.step.capabilities',
  'startup.step.network',
  'startup.step.recovery',
  'startup.step.services',
  'workspace.auditShort',
  'workspace.connectApps',
  'workspace.connectHint',
  'workspace.empty',
  'workspace.inbox',
  'workspace.inboxShort',
  'workspace.messageToday',
  'workspace.new',
  'workspace.newTopic',
  'workspace.pinned',
  'workspace.routinesShort',
  'workspace.search',
  'workspace.sectionMenu',
  'workspace.unreadLabel',
] as const satisfies readonly TextKey[]
export type StartupLabelKey = (typeof STARTUP_LABEL_KEYS)[number]

/**
 * A record over an enum needs every key, so a table that lacks one text is refused, as is one with
 * a foreign key.
 */
const labels = z.record(z.enum(STARTUP_LABEL_KEYS), z.string().check(maxLength(400)))

export const StartupLabelsSchema = z.object({ zh: labels, en: labels })
export type StartupLabels = z.infer<typeof StartupLabelsSchema>

/** Picks the first frame's texts from one language's table. */
export function pickStartupLabels(table: ReadonlyMap<string, string>): Partial<Record<StartupLabelKey, string>> {
  // A key that the table lacks stays in the result as undefined, hence the Partial type.
  return Object.fromEntries(STARTUP_LABEL_KEYS.map((key) => [key, table.get(key)]))
}
