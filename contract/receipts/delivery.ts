import * as z from 'zod'

import { countSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AcceptanceCheckSchema } from '../skills/delivery.ts'

/** What a review decided, and what failed. */
export const ReportVerdictSchema = z.strictObject({
  verdict: z.enum(['pass', 'fail']),
  failures: z.array(z.string().min(1).check(maxLength(200))).max(10),
})
export type ReportVerdict = z.infer<typeof ReportVerdictSchema>

/** Headings under which a document lists its sources. */
export const CitationSectionNameSchema = z.enum([
  '来源',
  '来源链',
  '参考来源',
  '参考文献',
  '引用文献',
  '参考资料',
  '引用',
  '出处',
  'source',
  'sources',
  'sourcechain',
  'reference',
  'references',
  'bibliography',
])

const path = z.string().min(1).check(maxLength(4096))

/** The outcome of one check of delivered work: fixed codes and names, never content. */
export const DeliveryItemSchema = z.strictObject({
  id: z.string().min(1).check(maxLength(40)),
  check: AcceptanceCheckSchema,
  deliverable: z.string().min(1).check(maxLength(300)).nullable(),
  text: z.string().check(maxLength(300)).nullable(),
  status: z.enum(['pass', 'fail', 'manual']),
  verdict: ReportVerdictSchema.optional(),
  reason: z
    .enum([
      'missing_file',
      'wrong_location',
      'empty_file',
      'missing_sections',
      'no_sources',
      'unresolved_citations',
      'too_few_citations',
      'section_unsourced',
      'missing_columns',
      'no_chart',
      'unreadable',
      'needs_human',
      'invalid_output_name',
      'invalid_citation_format',
      'verdict_missing',
    ])
    .nullable(),
  /** The sections that lack, or the citations that lead nowhere. */
  missing: z.array(z.string().min(1).check(maxLength(200))).max(10),
  referenceIssues: z
    .array(
      z.strictObject({
        label: z.union([z.literal('unresolved_link'), z.string().regex(/^\[\d{1,4}\]$/)]),
        reason: z.enum(['missing_file', 'not_read', 'invalid_format']),
      }),
    )
    .max(10)
    .optional(),
  /** Where the citations were found and what they were resolved against. */
  citationContext: z
    .strictObject({
      section: z.union([CitationSectionNameSchema, z.enum(['contract', 'subheading'])]).nullable(),
      line: z.int().positive().optional(),
      bases: z.array(z.enum(['document', 'artifact', 'workspace'])).max(3),
    })
    .optional(),
  location: z.strictObject({ expected: path, actual: path }).optional(),
})
export type DeliveryItem = z.infer<typeof DeliveryItemSchema>

export const RECEIPT_DELIVERY_ITEMS = 20

const fixRounds = z.int().min(0).max(5)

/** How the results of a workflow run were checked. */
export const ReceiptDeliverySchema = z.strictObject({
  workflow: z.string().min(1).check(maxLength(80)),
  version: z.int().positive().nullable(),
  /** "manual": only what a person has to judge is left. */
  status: z.enum(['passed', 'failed', 'manual']),
  fixRounds,
  maxFixRounds: fixRounds,
  durationMs: countSchema,
  folder: z.string().min(1).check(maxLength(1024)).nullable(),
  items: z.array(DeliveryItemSchema).max(RECEIPT_DELIVERY_ITEMS),
})
export type ReceiptDelivery = z.infer<typeof ReceiptDeliverySchema>
