import * as z from 'zod'

import { BuiltinIdSchema } from '../builtin/role.ts'
import { AvatarImageSchema } from '../common/avatar.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ImageModeSchema } from '../images/model.ts'
import { BotPermissionOverridesSchema } from '../permissions/settings.ts'
import { ModelPreferenceSchema, ThinkingLevelSchema } from '../providers/modelReference.ts'

export const BotCategorySchema = z.enum(['chat', 'image'])
export type BotCategory = z.infer<typeof BotCategorySchema>

/** What a person can change about a Bot. */
const changeable = {
  imageMode: ImageModeSchema.optional(),
  avatarImage: AvatarImageSchema.nullable().optional(),
  modelProvider: nameSchema.nullable(),
  modelId: nameSchema.nullable(),
  defaultVideoModel: ModelPreferenceSchema.nullable().optional(),
  /** The level in force; `thinkingPreference` is what the person chose. */
  thinkingLevel: ThinkingLevelSchema,
  thinkingPreference: ThinkingLevelSchema.nullable().optional(),
  permissionOverrides: BotPermissionOverridesSchema.optional(),
  description: z.string().check(maxLength(4000)).optional(),
  /** New memories are kept without asking, or proposed first. */
  memoryMode: z.enum(['auto', 'ask']).optional(),
  /** Memories are drawn from finished topics unless this is false. */
  memoryExtraction: z.boolean().optional(),
  /** Working norms, placed after the persona in the prompt. */
  norms: z.string().check(maxLength(20_000)).optional(),
  /** The Bot that reviews this one's code changes; without one the program recommends it. */
  reviewBotId: IdSchema.nullable().optional(),
  autoReview: z.boolean().optional(),
}

/** The built-in role that a Bot was made from: nothing flows between the two afterwards. */
const roleMark = z.strictObject({
  id: BuiltinIdSchema,
  version: z.int().min(1).max(100_000),
})

export const BotSchema = z.strictObject({
  id: IdSchema,
  name: nameSchema,
  isMain: z.boolean(),
  category: BotCategorySchema.default('chat'),
  avatarShape: nameSchema,
  avatarColor: nameSchema,
  avatarEyes: nameSchema,
  /** The persona. */
  systemPrompt: z.string(),
  ...changeable,
  createdAt: datetime,
  updatedAt: datetime,
  archivedAt: datetime.nullable().optional(),
  role: roleMark.nullable().optional(),
  /** Starters for an empty chat, in the language in which the Bot was made. */
  quickPrompts: z.array(z.string().trim().min(1).check(maxLength(300))).max(3).optional(),
  /** An external coding agent that thinks with its own account and model. */
  kind: z.literal('agent').optional(),
})
export type Bot = z.infer<typeof BotSchema>

const label = z.string().trim().min(1).check(maxLength(200))

/** A change to a Bot: what is absent stays as it is. */
export const BotPatchSchema = z
  .strictObject({
    name: label,
    avatarShape: label,
    avatarColor: label,
    avatarEyes: label,
    systemPrompt: z.string().check(maxLength(100_000)),
    ...changeable,
  })
  .partial()
export type BotPatch = z.infer<typeof BotPatchSchema>
