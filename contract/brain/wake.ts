/*
 * These schemas check the exchange by which a brain is put to sleep and woken again. A request
 * wraps one control operation under an id, and a reply carries an id of the same form with the
 * outcome. `prepare` names a plan by its epoch and revision, a result can hand out a ticket with
 * the same pair, and `commit` carries that whole ticket back. Nothing here enforces that order;
 * each message is checked by itself.
 */
import * as z from 'zod'

import { countSchema as count, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { CanonicalTimeSchema } from '../common/time.ts'

export const BrainWakeReasonSchema = z.enum(['timer', 'folder', 'gui', 'power', 'host', 'cancel'])
export type BrainWakeReason = z.infer<typeof BrainWakeReasonSchema>

/** Above 2^53 an identity number is written in hexadecimal. */
const identityNumber = z.string().regex(/^(?:\d+|0x[\da-f]+)$/)

/** A folder whose changes must wake the brain. */
export const WakeFolderSchema = z.strictObject({
  triggerId: IdSchema,
  routineId: IdSchema,
  path: AbsolutePathSchema,
  events: z.enum(['new', 'new_and_changed']),
  pattern: z.string().min(1).check(maxLength(200)),
  recursive: z.boolean(),
  cooldownMin: z.int().min(1).max(60),
  dev: identityNumber,
  ino: identityNumber,
})

/** What must wake a brain that sleeps. */
export const WakePlanSchema = z.strictObject({
  epoch: IdSchema,
  revision: count,
  builtAt: CanonicalTimeSchema,
  nextAt: CanonicalTimeSchema.nullable(),
  checksAt: CanonicalTimeSchema.nullable(),
  pollAt: CanonicalTimeSchema.nullable(),
  folders: z.array(WakeFolderSchema).max(64),
  polling: z.boolean(),
})
export type WakePlan = z.infer<typeof WakePlanSchema>

/**
 * There are eleven values, while a report takes up to 16 blockers: all fit at once, and a repeated
 * one isn't refused.
 */
export const BrainSleepBlockerSchema = z.enum([
  'gui', 'work', 'requests', 'approvals', 'automation', 'stopping', 'unavailable', 'not_idle', 'upcoming', 'stale', 'budget',
])

/**
 * Fields are checked singly: `canSleep: true` beside a filled `blockers` list parses, as does a
 * null plan in any phase, so whoever builds the report keeps them in agreement.
 */
export const BrainIdleReportSchema = z.strictObject({
  phase: z.enum(['working', 'preparing', 'prepared', 'committed']),
  plan: WakePlanSchema.nullable(),
  idleSince: CanonicalTimeSchema.nullable(),
  canSleep: z.boolean(),
  blockers: z.array(BrainSleepBlockerSchema).max(16),
})

/**
 * Parsing checks only the form of `expiresAt`, so a ticket whose time has passed still parses.
 */
export const BrainSleepTicketSchema = z.strictObject({ id: IdSchema, epoch: IdSchema, revision: count, expiresAt: CanonicalTimeSchema })
export type BrainSleepTicket = z.infer<typeof BrainSleepTicketSchema>

/**
 * `operation` selects the one shape that applies, and strict objects refuse the fields of another:
 * `report` with a ticket fails, and so does `resume` without a reason.
 */
export const BrainWakeControlSchema = z.discriminatedUnion('operation', [
  z.strictObject({ operation: z.literal('report') }),
  z.strictObject({ operation: z.literal('prepare'), epoch: IdSchema, revision: count }),
  z.strictObject({ operation: z.literal('commit'), ticket: BrainSleepTicketSchema }),
  z.strictObject({ operation: z.literal('resume'), reason: BrainWakeReasonSchema }),
])
export type BrainWakeControl = z.infer<typeof BrainWakeControlSchema>

export const BrainWakeResultSchema = z.strictObject({
  report: BrainIdleReportSchema,
  ticket: BrainSleepTicketSchema.optional(),
  committed: z.boolean().optional(),
})
export type BrainWakeResult = z.infer<typeof BrainWakeResultSchema>

export const BrainWakeRequestSchema = z.strictObject({
  type: z.literal('brain-wake-request'),
  id: IdSchema,
  control: BrainWakeControlSchema,
})
export type BrainWakeRequest = z.infer<typeof BrainWakeRequestSchema>

/**
 * `ok` and `result` aren't tied together: `ok: true` without a result parses, so a reader has to
 * test for the result itself.
 */
export const BrainWakeReplySchema = z.strictObject({
  type: z.literal('brain-wake-reply'),
  id: IdSchema,
  ok: z.boolean(),
  result: BrainWakeResultSchema.optional(),
})
