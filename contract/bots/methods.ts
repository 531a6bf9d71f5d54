import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import { ImageModeSchema } from '../images/model.ts'
import { MemorySchema } from '../memory/memory.ts'
import { MemoryProposalSchema } from '../memory/proposal.ts'
import { BotPermissionOverridesSchema } from '../permissions/settings.ts'
import { ModelPreferenceSchema, ThinkingLevelSchema } from '../providers/modelReference.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { BotCategorySchema, BotSchema } from './bot.ts'

const byId = z.strictObject({ botId: IdSchema })

export const BotMethods = {
  /** What is left out is derived from the description. */
  'bots.create': {
    params: z.strictObject({
      description: z.string().trim().min(1).check(maxLength(4000)),
      name: z.string().trim().min(1).check(maxLength(200)).optional(),
      avatarShape: z.string().check(maxLength(32)).optional(),
      avatarColor: z.string().check(maxLength(32)).optional(),
      systemPrompt: z.string().trim().min(1).check(maxLength(100_000)).optional(),
      norms: z.string().trim().check(maxLength(20_000)).optional(),
      category: BotCategorySchema.default('chat'),
      imageMode: ImageModeSchema.optional(),
      model: ModelPreferenceSchema.optional(),
      defaultVideoModel: ModelPreferenceSchema.optional(),
      thinkingLevel: ThinkingLevelSchema.optional(),
    }),
    result: BotSchema,
  },
  /** The same Bot once more, without its conversations, with a number in its name. */
  'bots.duplicate': { params: byId, result: BotSchema },
  /** Refused for the main Bot, and while the Bot is in a group. */
  'bots.archive': { params: byId, result: ok },
  /** For archived Bots, with all that they know. Files in the Bot's own folder stay. */
  'bots.delete': { params: byId.extend({ confirmed: z.literal(true) }), result: ok },
  'bots.restore': { params: byId, result: BotSchema },
  /** The latest first. */
  'bots.archived': { params: PageSchema, result: z.array(BotSchema).max(200) },
  'bots.profile': {
    params: byId,
    result: z.strictObject({
      bot: BotSchema,
      memories: z.array(MemorySchema).max(100),
      proposals: z.array(MemoryProposalSchema).max(200),
      /** Decisions that can still be taken back. */
      undoable: z.array(MemoryProposalSchema).max(100).optional(),
      /** The Bot's levels in force. */
      permissionOverrides: BotPermissionOverridesSchema,
    }),
  },
} as const satisfies MethodTable

export const BotEvents = {
  'bots.changed': z.strictObject({ botId: IdSchema, reason: z.enum(['created', 'updated', 'archived', 'removed']) }),
} as const satisfies EventTable
