import * as z from 'zod'

import { BotSchema } from '../bots/bot.ts'
import { noParams, ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { BuiltinGroupViewSchema } from './groupTemplate.ts'
import { BuiltinIdSchema, BuiltinProfessionViewSchema, BuiltinRoleViewSchema } from './role.ts'
import { BuiltinChangesSchema, BuiltinUpdatePreviewSchema } from './update.ts'

/** So many new Bots and groups one request makes. */
export const BUILTIN_MAX_BOTS = 10
export const BUILTIN_MAX_GROUPS = 3

export const BuiltinCatalogSchema = z.strictObject({
  /** Of all texts in it. */
  language: z.enum(['zh', 'en']),
  roles: z.array(BuiltinRoleViewSchema).max(200),
  groups: z.array(BuiltinGroupViewSchema).max(100),
  professions: z.array(BuiltinProfessionViewSchema).max(50),
})
export type BuiltinCatalog = z.infer<typeof BuiltinCatalogSchema>

const roleIds = z.array(BuiltinIdSchema).max(20)

export const BuiltinPlanSelectionSchema = z.strictObject({
  /** Templates of groups, which come with their members. */
  groups: z.array(BuiltinIdSchema).max(10).default([]),
  roles: roleIds.default([]),
  /** A Bot that has the role already is taken instead of a new one. */
  reuseExisting: z.boolean().default(false),
  /** Roles that get a new Bot nevertheless. */
  duplicate: roleIds.default([]),
})
export type BuiltinPlanSelection = z.infer<typeof BuiltinPlanSelectionSchema>

const PlannedBotSchema = z.strictObject({
  roleId: BuiltinIdSchema,
  name: z.string().check(maxLength(60)),
  existingBotId: IdSchema.optional(),
  existingBotName: z.string().check(maxLength(200)).optional(),
})

export const BuiltinPlanSchema = z.strictObject({
  groups: z.array(BuiltinGroupViewSchema.pick({ name: true, coordinator: true, members: true, announcement: true }).extend({ templateId: BuiltinIdSchema })).max(10),
  bots: z.array(PlannedBotSchema).max(40),
  counts: z.strictObject({ groups: countSchema, newBots: countSchema, maxGroups: z.int().min(1), maxBots: z.int().min(1) }),
})
export type BuiltinPlan = z.infer<typeof BuiltinPlanSchema>

export const BuiltinCreatedSchema = z.strictObject({
  botIds: z.array(IdSchema).max(BUILTIN_MAX_BOTS),
  groupIds: z.array(IdSchema).max(BUILTIN_MAX_GROUPS),
  reusedBotIds: z.array(IdSchema).max(40),
})
export type BuiltinCreated = z.infer<typeof BuiltinCreatedSchema>

const ofBot = z.strictObject({ botId: IdSchema })

export const BuiltinMethods = {
  'builtin.catalog': { params: noParams, result: BuiltinCatalogSchema },
  /** What `builtin.create` would make of the same selection. */
  'builtin.plan': { params: BuiltinPlanSelectionSchema, result: BuiltinPlanSchema },
  'builtin.create': { params: BuiltinPlanSelectionSchema.extend({ source: z.enum(['template', 'profession']) }), result: BuiltinCreatedSchema },
  'builtin.createBot': {
    params: z.strictObject({
      roleId: BuiltinIdSchema,
      /** A name of the person's own must be free; the role's gets a number where it is taken. */
      name: z.string().trim().min(1).check(maxLength(200)).optional(),
      /** What the person adds about the Bot's work. */
      description: z.string().trim().check(maxLength(4000)).optional(),
    }),
    result: z.strictObject({ bot: BotSchema }),
  },
  /** Null when no newer version of the Bot's role has come, or when it has none. */
  'builtin.update.preview': { params: ofBot, result: BuiltinUpdatePreviewSchema.nullable() },
  /** Refused with "builtin_update_changed" unless `revision` is that of the present preview. */
  'builtin.update.apply': {
    params: ofBot.extend({ toVersion: z.int().min(1), revision: BuiltinUpdatePreviewSchema.shape.revision }),
    result: ok,
  },
  /** The person stays with what they have until yet another version comes. */
  'builtin.update.dismiss': { params: ofBot.extend({ version: z.int().min(1) }), result: ok },
  /** Puts back what the latest update has replaced, and declines its version. What was changed since stays, and is named. */
  'builtin.update.restore': { params: ofBot, result: ok.extend({ failed: BuiltinChangesSchema }) },
} as const satisfies MethodTable
