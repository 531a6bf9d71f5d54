import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { PageSchema } from '../common/page.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SidebarEntrySchema, SidebarGroupSchema, SidebarKeySchema } from './sidebar.ts'

const byKey = z.strictObject({ conversationKey: SidebarKeySchema })
const groups = z.array(SidebarGroupSchema).max(200)

export const SidebarMethods = {
  /** Pinned entries first, then by their latest message. `before` is the Bot or group of the last entry. */
  'sidebar.list': {
    params: PageSchema.extend({ includeHidden: z.boolean().optional() }),
    result: z.strictObject({
      entries: z.array(SidebarEntrySchema).max(200),
      /** Archived Bots and groups together. */
      archivedCount: countSchema.optional(),
      groups,
    }),
  },
  'sidebar.update': {
    params: SidebarEntrySchema.pick({ pinnedAt: true, groupId: true, hiddenAt: true, unread: true })
      .partial()
      .extend(byKey.shape),
    result: ok,
  },
  /** Marks the conversation read and makes it the one that is open on this computer. */
  'sidebar.open': { params: byKey, result: SidebarEntrySchema },
  'sidebar.read': { params: byKey, result: ok },
  'sidebar.groups.list': { params: noParams, result: groups },
  'sidebar.groups.create': { params: SidebarGroupSchema.pick({ name: true }), result: SidebarGroupSchema },
  'sidebar.groups.update': {
    params: SidebarGroupSchema.pick({ name: true, position: true, collapsed: true })
      .partial()
      .extend({ id: IdSchema }),
    result: ok,
  },
  'sidebar.groups.remove': { params: z.strictObject({ id: IdSchema }), result: ok },
} as const satisfies MethodTable

export const SidebarEvents = {
  /** Without a key the sidebar changed as a whole. */
  'sidebar.changed': z.strictObject({
    conversationKey: SidebarKeySchema.optional(),
    /** A page that shows the conversation reads its history from the start. */
    resetHistory: z.literal(true).optional(),
  }),
  /** The topics of a conversation changed, not its entry. */
  'sidebar.topicsChanged': byKey,
} as const satisfies EventTable
