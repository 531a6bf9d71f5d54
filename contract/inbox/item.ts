import * as z from 'zod'

import { ApprovalSchema } from '../approvals/approval.ts'
import { MessageSchema } from '../chat/message.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { UserQuestionPauseSchema } from '../execution/question.ts'
import { GroupPlanCardSchema } from '../groups/planCard.ts'
import { ConversationSchema } from '../topics/conversation.ts'
import { InboxCursorSchema, InboxKindSchema } from './cursor.ts'

const label = z.string().check(maxLength(200)).nullable()

/** Where something came from, so that a card can lead back there. */
export const InboxOriginSchema = z.strictObject({
  botId: IdSchema.nullable(),
  botName: label,
  groupId: IdSchema.nullable(),
  groupName: label,
  conversationId: IdSchema.nullable(),
  conversationKind: ConversationSchema.shape.kind.nullable(),
  conversationTitle: label,
  messageId: IdSchema.nullable(),
})
export type InboxOrigin = z.infer<typeof InboxOriginSchema>

const item = { cursor: InboxCursorSchema, origin: InboxOriginSchema.optional() }

/** A group's plan that waits to be confirmed. */
export const GroupPlanInboxItemSchema = z.strictObject({
  kind: z.literal('group_plan'),
  ...item,
  groupId: IdSchema,
  conversationId: IdSchema,
  messageId: IdSchema,
  card: GroupPlanCardSchema,
})
export type GroupPlanInboxItem = z.infer<typeof GroupPlanInboxItemSchema>

/** A coordinator's message that waits for a decision about a running plan. */
export const GroupPlanActionInboxItemSchema = z.strictObject({
  kind: z.literal('group_plan_action'),
  ...item,
  groupId: IdSchema,
  message: MessageSchema,
})
export type GroupPlanActionInboxItem = z.infer<typeof GroupPlanActionInboxItemSchema>

export const UserQuestionInboxItemSchema = z.strictObject({
  kind: z.literal('user_question'),
  ...item,
  message: MessageSchema,
  pause: UserQuestionPauseSchema,
})
export type UserQuestionInboxItem = z.infer<typeof UserQuestionInboxItemSchema>

const asked = { ...item, approval: ApprovalSchema, conversationId: IdSchema, conversationKind: ConversationSchema.shape.kind }

export const InboxItemSchema = z.discriminatedUnion('kind', [
  UserQuestionInboxItemSchema,
  GroupPlanInboxItemSchema,
  GroupPlanActionInboxItemSchema,
  z.strictObject({ kind: z.literal('approval'), ...asked }),
  z.strictObject({ kind: z.literal('routine_approval'), ...asked }),
])
export type InboxItem = z.infer<typeof InboxItemSchema>

/** How many items of each kind wait; an absent kind has none. */
export const InboxCountsSchema = z.strictObject({
  approval: countSchema,
  memory: countSchema,
  provider: countSchema,
  user_question: countSchema.optional(),
  group_plan: countSchema.optional(),
  group_plan_action: countSchema.optional(),
  personal_todo: countSchema.optional(),
  connector_auth: countSchema.optional(),
  routine_approval: countSchema.optional(),
  routine_missed: countSchema.optional(),
  routine_proposal: countSchema.optional(),
  routine_trigger_error: countSchema.optional(),
  routines_paused_away: countSchema.optional(),
  computer_handoff: countSchema.optional(),
  background_task: countSchema.optional(),
  /** Drafts that wait; they are no items of their own. */
  draft: countSchema.optional(),
})
export type InboxCounts = z.infer<typeof InboxCountsSchema>

export const InboxPageSchema = z.strictObject({
  before: InboxCursorSchema.optional(),
  limit: z.int().min(1).max(200).optional(),
  kind: InboxKindSchema.optional(),
  draftsOnly: z.boolean().optional(),
  questionsOnly: z.boolean().optional(),
})
export type InboxPage = z.infer<typeof InboxPageSchema>
