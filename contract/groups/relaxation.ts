/*
 * Describes how a plan was loosened, as a list of entries that each name a step and a target in
 * it. An entry may carry a detail, whose `change` value decides which further fields it has. The
 * small helpers keep the limits of those fields alike across the variants.
 */
import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { AcceptanceCheckSchema, DeliverableKindSchema, workKey } from '../skills/delivery.ts'

const label = (limit: number) => z.string().min(1).check(maxLength(limit)).refine(plainText)
/**
 * Both sides share one schema but aren't compared with each other, so equal values parse, too.
 */
const fromTo = <Schema extends z.ZodType>(value: Schema) => ({ before: value, after: value })
const removed = z.array(label(80)).min(1).max(20)

/**
 * Each variant is strict, so a field of another one is refused: { change: 'minimum', before: 3,
 * after: 1 } parses, but not with an added `path`. For "target" either side may be absent, as when
 * a check had no deliverable before.
 */
const RelaxationDetailSchema = z.discriminatedUnion('change', [
  z.strictObject({ change: z.enum(['output_name', 'output_path']), ...fromTo(label(200)) }),
  z.strictObject({ change: z.enum(['output_id', 'check_id']), ...fromTo(workKey) }),
  z.strictObject({ change: z.literal('method_removed'), method: label(80) }),
  z.strictObject({ change: z.literal('method_changed'), ...fromTo(label(80)) }),
  z.strictObject({ change: z.literal('check_removed'), check: AcceptanceCheckSchema }),
  z.strictObject({ change: z.literal('check_changed'), ...fromTo(AcceptanceCheckSchema) }),
  z.strictObject({ change: z.literal('minimum'), ...fromTo(z.int().min(1).max(200)) }),
  z.strictObject({ change: z.enum(['columns', 'sections']), removed }),
  z.strictObject({ change: z.literal('output_removed'), path: label(200) }),
  z.strictObject({ change: z.literal('output_kind'), ...fromTo(DeliverableKindSchema) }),
  z.strictObject({ change: z.literal('target'), ...fromTo(workKey.optional()) }),
  z.strictObject({ change: z.literal('manual') }),
])

/** One place where a plan asks less of a step than before. */
export const PlanRelaxationSchema = z.strictObject({
  stepId: workKey,
  /** The method, check or deliverable concerned. */
  targetId: workKey,
  kind: z.enum(['method', 'check', 'output']),
  check: AcceptanceCheckSchema.optional(),
  stepTitle: label(200).optional(),
  /** Absent on older cards. */
  detail: RelaxationDetailSchema.optional(),
})
export type PlanRelaxation = z.infer<typeof PlanRelaxationSchema>

const MAX_RELAXATIONS = 1620

/**
 * An empty list passes, and so do repeated entries; a list that is too long is refused, not cut.
 */
export const PlanRelaxationsSchema = z.array(PlanRelaxationSchema).max(MAX_RELAXATIONS)
/**
 * Tied to the same constant, so the history holds up to 3240 entries and grows with the limit of a
 * single list.
 */
export const PlanRelaxationHistorySchema = z.array(PlanRelaxationSchema).max(2 * MAX_RELAXATIONS)
