import * as z from 'zod'

import { BuiltinIdSchema } from '../builtin/role.ts'
import { AvatarImageSchema } from '../common/avatar.ts'
import { maxLength } from '../common/maxLength.ts'
import { BotPermissionOverridesSchema } from '../permissions/settings.ts'
import { ModelPreferenceSchema, ThinkingLevelSchema } from '../providers/modelReference.ts'

const line = (maximum: number) => z.string().trim().min(1).check(maxLength(maximum))
const text = (maximum: number) => z.string().check(maxLength(maximum))

/** Names a Bot within one file. */
const ref = line(200)

/** A skill whose files lie in a folder of the archive. */
export const TeamSkillSchema = z.strictObject({ folder: z.string().regex(/^[a-z0-9](?:[a-z0-9-]{0,62}[a-z0-9])?$/), enabled: z.boolean() })

const TeamBotSchema = z.strictObject({
  ref,
  name: line(200),
  /** Bots that draw come with models that are nowhere else. */
  category: z.literal('chat').optional(),
  description: text(4000),
  systemPrompt: text(100_000),
  avatarShape: line(200),
  avatarColor: line(200),
  avatarEyes: line(200),
  avatarImage: AvatarImageSchema.nullable().optional(),
  model: ModelPreferenceSchema.nullable(),
  thinkingLevel: ThinkingLevelSchema.default('medium'),
  thinkingPreference: ThinkingLevelSchema.nullable().optional(),
  permissionOverrides: BotPermissionOverridesSchema,
  /** What other versions write otherwise is counted and left out. */
  skills: z.array(z.unknown()).max(100).optional(),
  /** Says only what the Bot once was: nothing in it is trusted. */
  role: z.looseObject({ id: BuiltinIdSchema, version: z.int().min(1).max(100_000) }).optional(),
  norms: text(20_000).optional(),
  quickPrompts: z.array(line(300)).max(3).optional(),
  autoCheck: z.boolean().optional(),
  needs: z.unknown().optional(),
})
export type TeamBot = z.infer<typeof TeamBotSchema>

const TeamGroupSchema = z.strictObject({
  name: line(200),
  members: z.array(ref).min(2).max(6).refine((refs) => new Set(refs).size === refs.length, 'Duplicate member'),
  coordinator: ref,
  announcement: text(8000),
  autoRoundLimit: z.int().min(1).max(10),
  verification: z.unknown().optional(),
  template: z.unknown().optional(),
  summary: line(200).optional(),
  welcome: text(4000).optional(),
  quickStarts: z.array(line(300)).max(6).optional(),
})

/** What a team file says. */
export const TeamTemplateSchema = z
  .strictObject({
    format: z.literal('veskbot-team'),
    version: z.union([z.literal(1), z.literal(2), z.literal(3)]),
    bots: z.array(TeamBotSchema).min(1).max(100),
    groups: z.array(TeamGroupSchema).max(100),
  })
  .refine(({ bots, groups }) => {
    const refs = new Set(bots.map((bot) => bot.ref))
    return refs.size === bots.length && groups.every(({ members, coordinator }) => members.includes(coordinator) && members.every((member) => refs.has(member)))
  }, 'Invalid team references')
export type TeamTemplate = z.infer<typeof TeamTemplateSchema>
