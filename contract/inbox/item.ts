/*
 * Defines what the inbox hands out: items told apart by `kind`, the counts of each kind, and the
 * parameters that ask for a page. Every item carries a cursor and may carry an origin, and adds
 * the payload of its own kind, often a schema borrowed from another area. The page's `before`
 * takes the same sort of cursor that the items carry. Kinds are named in the cursor's enum, in the
 * union and in the counts, and the three have to stay in step.
 */
import * as z from 'zod'

import { ApprovalSchema } from '../approvals/approval.ts'
import { MessageSchema } from '../chat/message.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { UserQuestionPauseSchema } from '../execution/question.ts'
import { GroupPlanCardSchema } from '../groups/planCard.ts'
import { MemoryProposalSchema } from '../memory/proposal.ts'
import { ComputerHandoffNoticeSchema } from '../notices/notice.ts'
import { RoutineProposalSchema } from '../routines/proposal.ts'
import { RoutineSchema } from '../routines/routine.ts'
import { RoutineRunViewSchema } from '../routines/run.ts'
import { PersonalTodoSchema } from '../todos/todo.ts'
import { ConversationSchema } from '../topics/conversation.ts'
import { BackgroundFailureSchema } from './backgroundFailure.ts'
import { InboxCursorSchema, InboxKindSchema } from './cursor.ts'
import { InboxOriginSchema } from './origin.ts'

/**
 * Spread into every item, so a field added here reaches all kinds. As the objects are strict, a
 * reader that still has the older schema would refuse items with the new field.
 */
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

/**
 * Has a name and an exported type of its own, as the two group plan items do, while the other
 * kinds are written inline in the union.
 */
export const UserQuestionInboxItemSchema = z.strictObject({
  kind: z.literal('user_question'),
  ...item,
  message: MessageSchema,
  pause: UserQuestionPauseSchema,
})
export type UserQuestionInboxItem = z.infer<typeof UserQuestionInboxItemSchema>

/**
 * Shared by approval and routine_approval, whose items differ in nothing but `kind`.
 * conversationKind reuses the conversation's own field, so a kind added there is accepted here as
 * well.
 */
const asked = { ...item, approval: ApprovalSchema, conversationId: IdSchema, conversationKind: ConversationSchema.shape.kind }

/**
 * The value of `kind` picks one member and only that one is checked, so an item with the fields of
 * another kind fails. A conversation is required for approvals but may be null for memory and
 * routine proposals. A new kind needs an entry in InboxKindSchema, a member here and a field in
 * InboxCountsSchema.
 */
export const InboxItemSchema = z.discriminatedUnion('kind', [
  UserQuestionInboxItemSchema,
  GroupPlanInboxItemSchema,
  GroupPlanActionInboxItemSchema,
  z.strictObject({ kind: z.literal('approval'), ...asked }),
  z.strictObject({ kind: z.literal('routine_approval'), ...asked }),
  z.strictObject({ kind: z.literal('personal_todo'), ...item, todo: PersonalTodoSchema }),
  z.strictObject({
    kind: z.literal('memory'),
    ...item,
    proposal: MemoryProposalSchema,
    conversationId: IdSchema.nullable(),
    conversationKind: ConversationSchema.shape.kind.nullable(),
  }),
  z.strictObject({
    kind: z.literal('connector_auth'),
    ...item,
    connectorId: IdSchema,
    name: z.string().check(maxLength(4096)),
    reason: z.string().check(maxLength(64)).nullable(),
  }),
  /** The sign-in to a provider of models has ended. */
  z.strictObject({
    kind: z.literal('provider'),
    ...item,
    providerId: z.string().trim().min(1).check(maxLength(200)),
    state: z.literal('reauthRequired'),
  }),
  z.strictObject({
    kind: z.literal('computer_handoff'),
    ...item,
    notice: ComputerHandoffNoticeSchema,
    conversationKind: ConversationSchema.shape.kind,
    conversationTitle: z.string().check(maxLength(200)).nullable(),
  }),
  z.strictObject({ kind: z.literal('background_task'), ...item, health: BackgroundFailureSchema }),
  z.strictObject({ kind: z.literal('routine_trigger_error'), ...item, routine: RoutineSchema }),
  z.strictObject({ kind: z.literal('routine_proposal'), ...item, proposal: RoutineProposalSchema, conversationId: IdSchema.nullable() }),
  z.strictObject({ kind: z.literal('routine_missed'), ...item, run: RoutineRunViewSchema }),
  z.strictObject({ kind: z.literal('routines_paused_away'), ...item, count: z.int().positive(), at: datetime }),
])
/**
 * Testing `kind` narrows this to one member, whose payload can then be read without a cast.
 */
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
/**
 * inboxTotal adds up every field but `draft`, so a new field counts towards the total unless it is
 * taken out there. With approval 2, memory 1, provider 0 and draft 4 the total is 3.
 */
export type InboxCounts = z.infer<typeof InboxCountsSchema>

/**
 * Every field may be left out, so an empty object is a valid request. The limit ends at 200
 * because the result of inbox.list may hold no more. The schema accepts `kind` and both flags
 * together; how they combine is up to whoever answers.
 */
export const InboxPageSchema = z.strictObject({
  before: InboxCursorSchema.optional(),
  limit: z.int().min(1).max(200).optional(),
  kind: InboxKindSchema.optional(),
  draftsOnly: z.boolean().optional(),
  questionsOnly: z.boolean().optional(),
})
export type InboxPage = z.infer<typeof InboxPageSchema>
