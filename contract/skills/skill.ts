import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import type { Language } from '../text/language.ts'
import { SkillDescriptionSchema, SkillNameSchema } from './document.ts'

/** Where a skill came from: the person, a Bot's proposal, a role or group that brought it, or an import. */
export const SkillSourceSchema = z.enum(['taught', 'proposed', 'team', 'imported'])

/** One built-in method of a role or group. */
export const SkillBuiltinKeySchema = z.string().regex(/^[a-z0-9-]{1,64}$/)

const label = z.strictObject({ name: SkillNameSchema, description: SkillDescriptionSchema })
export const SkillLabelsSchema = z.strictObject({ zh: label, en: label })

const builtinVersion = z.int().min(0).max(99_999)

/** A method that a Bot follows, as it is stored and listed. */
export const SkillSchema = z.strictObject({
  id: IdSchema,
  /** The Bot that has it; in a group's store the member for whom the group keeps it. */
  botId: IdSchema,
  name: SkillNameSchema,
  description: SkillDescriptionSchema,
  source: SkillSourceSchema,
  /** The Bot's own copy of this built-in method. */
  builtinKey: SkillBuiltinKeySchema.optional(),
  builtinLabels: SkillLabelsSchema.optional(),
  /** The copy beside the method as this version has it. */
  builtinState: z
    .strictObject({
      /** From which the copy was made; null counts as the person's own. */
      version: builtinVersion.nullable(),
      modified: z.boolean(),
      /** It was updated by itself, and nobody has looked at it since. */
      updatedTo: builtinVersion.optional(),
      /** There is a newer one, which an edited copy doesn't take over. */
      newVersion: builtinVersion.optional(),
    })
    .optional(),
  savedFromPlan: z.strictObject({ workflowRunId: IdSchema }).optional(),
  enabled: z.boolean(),
  lastUsedAt: datetime.nullable(),
  createdAt: datetime,
  updatedAt: datetime,
})
export type Skill = z.infer<typeof SkillSchema>

/** What a skill is called in the language of the interface. */
export const skillLabels = ({ builtinLabels, name, description }: Pick<Skill, 'builtinLabels' | 'name' | 'description'>, language: Language) =>
  builtinLabels?.[language] ?? { name, description }
