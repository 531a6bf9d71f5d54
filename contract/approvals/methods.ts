/*
 * Defines the calls and events by which approvals are listed and answered and lasting grants are
 * listed and revoked. An approval is announced by an event with the whole card, answered through
 * "approvals.resolve", and its end is announced by a second, smaller event. List items extend the
 * grant with safeExtend, which keeps the check that scope and category match.
 */
import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { BotPageSchema, PageSchema } from '../common/page.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { datetime } from '../common/time.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { ApprovalSchema } from './approval.ts'
import { GrantSchema } from './grant.ts'
import { ApprovalFinalStatusSchema } from './policy.ts'

/** A lasting permission with what is shown beside it. */
export const GrantListItemSchema = GrantSchema.safeExtend({
  topicWorkplace: z
    .strictObject({
      title: z.string().check(maxLength(200)),
      writeRoots: z.array(AbsolutePathSchema).max(5),
      available: z.boolean(),
    })
    .optional(),
  providerName: z.string().check(maxLength(200)).optional(),
})
export type GrantListItem = z.infer<typeof GrantListItemSchema>

/**
 * A list may be narrowed by Bot or by group but not by both; naming neither is accepted.
 */
export const GrantPageSchema = BotPageSchema.extend({ groupId: IdSchema.optional(), connectorId: IdSchema.optional() }).refine(
  ({ botId, groupId }) => !botId || !groupId,
)

/**
 * Revoking takes the grant's id alone, and the list returns at most 200 items.
 */
export const GrantMethods = {
  'grants.list': { params: GrantPageSchema, result: z.array(GrantListItemSchema).max(200) },
  'grants.revoke': { params: z.strictObject({ id: IdSchema }), result: ok },
} as const satisfies MethodTable

/**
 * Shared by the reply to an answer and by the event that reports the end, so both mark it alike.
 * It is either true or absent, never false.
 */
const superseded = z.literal(true).optional()

/** The person's answer to a card, with what it allows beyond this once. */
export const ApprovalAnswerSchema = z.strictObject({
  id: IdSchema,
  decision: z.enum(['allow', 'deny']),
  remember: z.boolean(),
  rememberDirectRun: z.literal(true).optional(),
  rememberSecrets: z
    .array(SecretNameSchema)
    .max(200)
    .refine((names) => new Set(names).size === names.length)
    .optional(),
  preauthorize: z.boolean().optional(),
  allowConversation: z.boolean().optional(),
  allowTaskWeb: z.boolean().optional(),
  /** Commands of this kind, while the editor's session lasts. */
  allowSession: z.boolean().optional(),
  conversationId: IdSchema.optional(),
  connectorConsent: z.enum(['once', 'bot', 'all']).optional(),
  modelOptionId: DigestSchema.optional(),
})
/**
 * Being an answer by shape does not make it fit the card: this schema knows only the id, so
 * whether the card offered what the answer asks for cannot be checked here. Names in
 * rememberSecrets must not repeat, since a set of them must be as large as the list.
 */
export type ApprovalAnswer = z.infer<typeof ApprovalAnswerSchema>

/**
 * The source and routineRunId are independent filters here; unlike on a card, no rule ties one to
 * the other.
 */
export const ApprovalPageSchema = BotPageSchema.extend({
  source: z.enum(['chat', 'routine', 'trial']).optional(),
  routineRunId: IdSchema.optional(),
})

/**
 * One result shape for the pending cards and for a group's timeline, with at most 200 cards in
 * either.
 */
const approvals = z.array(ApprovalSchema).max(200)

/**
 * Adding a folder has a time limit of its own because a person has to act before it can reply.
 * "approvals.groupFocus" answers null when it has no card to name.
 */
export const ApprovalMethods = {
  /** Waits while the person picks a folder. */
  'approvals.addWritableFolder': {
    params: z.strictObject({ id: IdSchema }),
    result: z.strictObject({ added: z.boolean() }),
    timeoutMs: 680_000,
  },
  /** "superseded": the conversation went on without the answer, and nothing was run. */
  'approvals.resolve': { params: ApprovalAnswerSchema, result: ok.extend({ superseded }) },
  'approvals.pending': { params: ApprovalPageSchema, result: approvals },
  'approvals.groupTimeline': {
    params: PageSchema.extend({ groupId: IdSchema, topicId: IdSchema, since: datetime.optional() }),
    result: approvals,
  },
  /** The card to bring into view when a group is opened to answer one. */
  'approvals.groupFocus': {
    params: z.strictObject({ groupId: IdSchema }),
    result: z.strictObject({ topicId: IdSchema, approvalId: IdSchema }).nullable(),
  },
} as const satisfies MethodTable

/**
 * The first event carries the full card, so it must pass all of its refinements. The second has
 * only the id and the outcome; its status cannot be "pending", which ApprovalFinalStatusSchema
 * leaves out.
 */
export const ApprovalEvents = {
  'approval.requested': ApprovalSchema,
  'approval.resolved': z.strictObject({
    id: IdSchema,
    status: ApprovalFinalStatusSchema,
    remembered: z.boolean(),
    superseded,
  }),
} as const satisfies EventTable
