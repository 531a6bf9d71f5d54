import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { ProviderImportPreviewSchema } from '../providers/import.ts'

export const BotPanelTabSchema = z.enum(['details', 'topics', 'memory', 'permissions'])
export type BotPanelTab = z.infer<typeof BotPanelTabSchema>

export const BotNavigationSchema = z
  .strictObject({
    botId: IdSchema,
    tab: BotPanelTabSchema,
    conversationId: IdSchema.optional(),
    messageId: IdSchema.optional(),
  })
  .refine(({ conversationId, messageId }) => messageId === undefined || conversationId !== undefined)
export type BotNavigation = z.infer<typeof BotNavigationSchema>

export const ShellNavigationSchema = z.discriminatedUnion('view', [
  z.strictObject({ view: z.enum(['inbox', 'settings', 'about', 'updates']) }),
  z.strictObject({ view: z.literal('provider-import'), preview: ProviderImportPreviewSchema }),
  z.strictObject({ view: z.literal('new-chat'), botId: IdSchema.optional() }),
  z.strictObject({
    view: z.literal('group'),
    groupId: IdSchema,
    threadId: IdSchema.optional(),
    messageId: IdSchema.optional(),
  }),
  z.strictObject({
    view: z.literal('role-import'),
    kind: z.enum(['role', 'group']),
    /** Names an entry of the role library, not a stored record. */
    id: z.string().regex(/^[a-z0-9][a-z0-9-]{0,63}$/),
    version: z.int().min(1).max(100_000),
  }),
])
export type ShellNavigation = z.infer<typeof ShellNavigationSchema>

/** A place that something outside the window asks the pages to show. */
export const UiNavigationSchema = z.union([BotNavigationSchema, ShellNavigationSchema])
export type UiNavigation = z.infer<typeof UiNavigationSchema>
