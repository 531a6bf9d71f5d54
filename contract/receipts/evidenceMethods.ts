/*
 * Defines the calls that list and fetch review executions and delivery evidence, and the events
 * that announce a change to either. Their parameters grow out of one strict base, `topic`: an id
 * makes it a `record`, a cursor and a limit make it a `page`. Because the events carry a `record`,
 * a listener can hand the payload on as the parameters of the matching get call.
 */
import * as z from 'zod'

import { MAX_REVIEW_FINDINGS, ReviewFindingSchema, ReviewSummarySchema } from '../changes/review.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { DeliveryEvidenceSchema } from './evidence.ts'

/**
 * Counts for each list by itself, so one claim can hold up to 80 references: three lists of ids
 * and one of statements.
 */
const MAX_REFERENCES = 20
const MAX_PAGE = 50

const ids = z.array(IdSchema).max(MAX_REFERENCES).optional()

/** What a claim that work is done points to. */
export const EvidenceReferencesSchema = z.strictObject({
  toolRecordIds: ids,
  computerStepIds: ids,
  reviewIds: ids,
  /** Statements that no record backs. */
  unverified: z.array(z.string().min(1).check(maxLength(500))).max(MAX_REFERENCES).optional(),
})
export type EvidenceReferences = z.infer<typeof EvidenceReferencesSchema>

const topic = z.strictObject({ botId: IdSchema, conversationId: IdSchema })
const record = topic.extend({ id: IdSchema })
/**
 * A limit of 0 or 51 is refused, not clamped. The same maximum bounds the items of an answer.
 */
const page = topic.extend({ before: IdSchema.optional(), limit: z.int().min(1).max(MAX_PAGE).optional() })
/** Newest first; `next` is the `before` of the next page. */
const pageOf = <Item extends z.ZodType>(item: Item) => z.strictObject({ items: z.array(item).max(MAX_PAGE), next: IdSchema.nullable() })

/**
 * `satisfies` checks the table without widening it, so the exact method names and schemas stay
 * available to type inference.
 */
export const ReviewExecutionMethods = {
  'reviewExecutions.list': { params: page.extend({ rootId: nameSchema.optional() }), result: pageOf(ReviewSummarySchema) },
  'reviewExecutions.get': { params: record, result: ReviewSummarySchema },
  'reviewExecutions.findings': {
    params: record,
    result: z.strictObject({
      reviewId: IdSchema,
      ...ReviewSummarySchema.pick({ snapshotHash: true, freshness: true }).shape,
      findings: z.array(ReviewFindingSchema).max(MAX_REVIEW_FINDINGS),
      /** There are more than were sent. */
      truncated: z.boolean(),
    }),
  },
} as const satisfies MethodTable

export const DeliveryEvidenceMethods = {
  'deliveryEvidence.list': { params: page, result: pageOf(DeliveryEvidenceSchema) },
  'deliveryEvidence.get': { params: record, result: DeliveryEvidenceSchema },
} as const satisfies MethodTable

export const AgentReviewEvents = {
  'review.execution.changed': record,
  'delivery.evidence.changed': record,
} as const satisfies EventTable
