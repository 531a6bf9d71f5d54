/*
 * Describes where an inbox item came from: Bot, group, conversation and message. Every field must
 * be given but may be null, so an unknown part is stated and not left out.
 */
import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { ConversationSchema } from '../topics/conversation.ts'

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
