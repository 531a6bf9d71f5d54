import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { CategorySchema, LevelSchema } from '../permissions/category.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { SkillImportDetailsSchema } from '../skills/package.ts'

/** The person has ten minutes for the dialog in which they choose a file. */
const DIALOG_MS = 720_000

const text = (maximum: number) => z.string().check(maxLength(maximum))

const TeamBotPreviewSchema = z.strictObject({
  name: text(200),
  description: text(4000),
  systemPrompt: text(100_000),
  norms: text(20_000),
  avatarShape: text(200),
  avatarColor: text(200),
  avatarEyes: text(200),
  /** The levels that it will have of its own: none allows more than the person's settings do. */
  permissions: z.partialRecord(CategorySchema, LevelSchema),
  /** What it has been taught: each can be read before anybody learns it. */
  skills: z.array(SkillImportDetailsSchema.pick({ previewId: true, document: true, files: true }).extend({ enabled: z.boolean() })).max(100).default([]),
  /** Skills that the file brings and that can't be taken over. */
  leftOut: countSchema,
})

/** What an import would make. */
export const TeamPreviewSchema = z.strictObject({
  previewId: IdSchema,
  expiresAt: datetime,
  bots: z.array(TeamBotPreviewSchema).min(1).max(100),
  groups: z.array(z.strictObject({ name: text(200), members: z.array(text(200)).max(6), announcement: text(8000) })).max(100),
})
export type TeamPreview = z.infer<typeof TeamPreviewSchema>

/** Bots and groups travel from one computer to another in files that the person chooses. */
export const TeamMethods = {
  /** Nothing is saved when the person closes the dialog. */
  'teams.export': {
    params: z.union([z.strictObject({ botIds: z.array(IdSchema).min(1).max(100) }), z.strictObject({ groupId: IdSchema })]),
    result: z.strictObject({ saved: z.boolean() }),
    timeoutMs: DIALOG_MS,
  },
  /** Null when the person closes the dialog. */
  'teams.pickFile': { params: noParams, result: TeamPreviewSchema.nullable(), timeoutMs: DIALOG_MS },
  /** Forgets a preview, or without one closes the dialog. */
  'teams.cancel': { params: z.strictObject({ previewId: IdSchema.optional() }), result: ok },
  'teams.import': {
    params: z.strictObject({ previewId: IdSchema }),
    result: z.strictObject({ botIds: z.array(IdSchema).max(100), groupIds: z.array(IdSchema).max(100) }),
  },
} as const satisfies MethodTable
