import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { SKILL_SOURCE_FIELDS } from './skillFile.ts'

export const SKILL_BODY_MAX_BYTES = 256 * 1024
/** In characters. */
export const SKILL_NAME_MAX = 80
export const SKILL_SOURCE_VERSION_MAX_CHARS = 128

/** They would reach into the objects that hold a skill's parameters. */
const reservedNames: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype'])

export const SkillNameSchema = z.string().trim().min(1).check(maxLength(SKILL_NAME_MAX)).refine(plainText)
export const SkillDescriptionSchema = z.string().trim().min(1).check(maxLength(1024)).refine(plainText)
export const SkillBodySchema = z
  .string()
  .min(1)
  .refine((body) => !body.includes('\0'), 'Invalid skill body')
  .refine((body) => isSkillBodySize(body), 'Skill too large')

export const isSkillBodySize = (body: string): boolean => new TextEncoder().encode(body).length <= SKILL_BODY_MAX_BYTES

/** What the person fills in when the skill is used. */
export const SkillParamSchema = z.strictObject({
  name: z
    .string()
    .regex(/^[\p{L}\p{Nd}_]{1,40}$/u)
    .refine((name) => !reservedNames.has(name)),
  description: z.string().trim().check(maxLength(200)).refine(plainText).optional(),
  default: z.string().check(maxLength(1000)).refine(plainText).optional(),
})
export type SkillParam = z.infer<typeof SkillParamSchema>

export const SkillFileParamsSchema = z.array(SkillParamSchema).max(20)

/** A method that a Bot follows, as a person writes it or a Bot proposes it. */
export const SkillDocumentBaseSchema = z.strictObject({
  name: SkillNameSchema,
  description: SkillDescriptionSchema,
  body: SkillBodySchema,
  params: SkillFileParamsSchema.refine(
    (params) => new Set(params.map(({ name }) => name)).size === params.length,
    'Duplicate parameter',
  ).default([]),
})
export type SkillDocumentBase = z.infer<typeof SkillDocumentBaseSchema>

/** A skill as it is stored, with what its file tells besides. */
export const SkillDocumentSchema = SkillDocumentBaseSchema.extend({
  /** Fields that other programs act on. Nothing is allowed or forbidden by them here. */
  sourceFields: z.array(z.enum(SKILL_SOURCE_FIELDS)).optional(),
  /** Grows with every change. */
  version: z.int().min(1).optional(),
  /** What its author calls the version. */
  sourceVersion: z.string().min(1).check(maxLength(SKILL_SOURCE_VERSION_MAX_CHARS)).optional(),
})
export type SkillDocument = z.infer<typeof SkillDocumentSchema>

/** What is absent stays as it is. */
export const SkillDocumentPatchSchema = z
  .strictObject({ ...SkillDocumentBaseSchema.shape, params: SkillDocumentBaseSchema.shape.params.unwrap() })
  .partial()
  .refine((patch) => Object.values(patch).some((value) => value !== undefined), 'Empty patch')
export type SkillDocumentPatch = z.infer<typeof SkillDocumentPatchSchema>
