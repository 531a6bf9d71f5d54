import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'

export const SKILL_BODY_MAX_BYTES = 256 * 1024

/** They would reach into the objects that hold a skill's parameters. */
const reservedNames: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype'])

export const SkillNameSchema = z.string().trim().min(1).check(maxLength(80)).refine(plainText)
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
