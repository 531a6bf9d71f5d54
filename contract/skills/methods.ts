import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { PageSchema } from '../common/page.ts'
import { ok } from '../common/entries.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SkillDocumentBaseSchema, SkillDocumentPatchSchema, SkillDocumentSchema } from './document.ts'
import {
  EditableFileSchema,
  SKILL_IMPORT_FILE_MAX_BYTES,
  SKILL_IMPORT_MAX_FILES,
  SKILL_IMPORT_PREVIEW_TEXT_MAX_BYTES,
  SkillFileChangesSchema,
  SkillImportDetailsSchema,
  SkillPackageFileSchema,
  SkillPackagePathSchema,
} from './package.ts'
import { SkillSchema } from './skill.ts'

const MINUTE = 60_000

/** A skill, by itself or in the store of the group that keeps it. */
const address = z.strictObject({ groupId: IdSchema.optional(), skillId: IdSchema })
const inGroup = { groupId: IdSchema.optional() }
const path = SkillPackagePathSchema

export const SkillMethods = {
  /** The skills of one Bot, or those that a group keeps for it, newest first. */
  'skills.list': {
    params: PageSchema.extend({
      botId: IdSchema,
      groupId: IdSchema.optional(),
      enabled: z.boolean().optional(),
      /** Those that the member's runs in the group would use, wherever they are kept. */
      effective: z.boolean().optional(),
      /** False leaves out the copies of built-in methods. */
      builtin: z.literal(false).optional(),
    }),
    result: z.array(SkillSchema).max(200),
  },
  'skills.get': {
    /** Without its resources nobody looks into the files. */
    params: address.extend({ includeResources: z.literal(false).optional() }),
    result: z.strictObject({ skill: SkillSchema, document: SkillDocumentSchema, files: z.array(SkillPackageFileSchema).max(SKILL_IMPORT_MAX_FILES) }),
    timeoutMs: 10 * MINUTE,
  },
  'skills.readFile': {
    params: z.union([address.extend({ path }), z.strictObject({ ...inGroup, uploadId: IdSchema, path })]),
    /** Null is no text. */
    result: z.strictObject({ path, text: z.string().check(maxLength(SKILL_IMPORT_FILE_MAX_BYTES)).nullable() }),
    timeoutMs: 10 * MINUTE,
  },
  /** Holds copies of what the person picked or dropped, for a change that places them. */
  'skills.pickFiles': {
    params: z
      .strictObject({ ...inGroup, botId: IdSchema, from: z.enum(['file', 'folder', 'drop']), dropId: IdSchema.optional() })
      .refine(({ from, dropId }) => (from === 'drop') === (dropId !== undefined)),
    result: z.strictObject({ uploadId: IdSchema, files: z.array(EditableFileSchema).min(1).max(SKILL_IMPORT_MAX_FILES) }).nullable(),
    timeoutMs: 11 * MINUTE,
  },
  /** The same request never makes a second one. */
  'skills.create': {
    params: z.strictObject({ requestId: IdSchema, botId: IdSchema, document: SkillDocumentBaseSchema, enabled: z.boolean().default(true), files: SkillFileChangesSchema.optional() }),
    result: SkillSchema,
  },
  'skills.update': {
    params: address.extend({ requestId: IdSchema, patch: SkillDocumentPatchSchema, files: SkillFileChangesSchema.optional() }),
    result: SkillSchema,
  },
  'skills.delete': { params: address.extend({ confirmed: z.literal(true) }), result: ok },
  'skills.setEnabled': { params: address.extend({ enabled: z.boolean() }), result: SkillSchema },
  /** Lets the person pick a package, and holds a copy to be looked at. */
  'skills.preview': {
    params: z.strictObject({
      ...inGroup,
      botId: IdSchema,
      from: z.enum(['file', 'folder']).optional(),
      /** Names the whole call, the dialog included, before there is a preview to name. */
      batchId: IdSchema.optional(),
    }),
    result: SkillImportDetailsSchema.nullable(),
    timeoutMs: 135 * MINUTE,
  },
  'skills.previewFile': {
    params: z.strictObject({ ...inGroup, previewId: IdSchema, path }),
    result: z.strictObject({ path, text: z.string().check(maxLength(SKILL_IMPORT_PREVIEW_TEXT_MAX_BYTES)).nullable(), tooLarge: z.literal(true).optional() }),
  },
  'skills.cancelPreview': { params: z.strictObject({ ...inGroup, previewId: IdSchema }), result: ok, timeoutMs: 10 * MINUTE },
  /** Answers once the call has ended and left nothing behind. */
  'skills.cancelPreviewBatch': { params: z.strictObject({ batchId: IdSchema }), result: ok, timeoutMs: 10 * MINUTE },
  'skills.import': { params: z.strictObject({ ...inGroup, previewId: IdSchema }), result: SkillSchema, timeoutMs: 125 * MINUTE },
} as const satisfies MethodTable

export const SkillEvents = {
  'skills.changed': z.strictObject({
    groupId: IdSchema.optional(),
    botId: IdSchema,
    reason: z.enum(['created', 'updated', 'removed', 'enabled', 'disabled']),
    skillId: IdSchema.optional(),
  }),
} as const satisfies EventTable
