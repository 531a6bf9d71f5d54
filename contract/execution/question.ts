import * as z from 'zod'

import type { Message } from '../chat/message.ts'
import { recordedFact } from '../chat/usage.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

/** Stands for the person's own words, so that no option may use it. */
const CUSTOM = 'custom'

const optionId = z.string().regex(/^[A-Za-z0-9_-]{1,40}$/)

/** What a Bot asks the person before it goes on. */
export const UserQuestionSchema = z
  .strictObject({
    prompt: z.string().trim().min(1).check(maxLength(500)),
    options: z
      .array(
        z.strictObject({
          id: optionId,
          label: z.string().trim().min(1).check(maxLength(100)),
          description: z.string().trim().min(1).check(maxLength(500)),
        }),
      )
      .min(2)
      .max(4),
    recommendedId: optionId,
  })
  .refine(({ options, recommendedId }) => {
    const ids = new Set(options.map(({ id }) => id))
    return ids.size === options.length && !ids.has(CUSTOM) && ids.has(recommendedId)
  })
export type UserQuestion = z.infer<typeof UserQuestionSchema>

export const UserQuestionReplySchema = z.union([
  z.strictObject({ optionId }),
  z.strictObject({ custom: z.string().trim().min(1).check(maxLength(2000)) }),
])
export type UserQuestionReply = z.infer<typeof UserQuestionReplySchema>

/** A reply that stopped to ask, kept in its usage as `executionPause`. */
export const UserQuestionPauseSchema = z.strictObject({
  reason: z.literal('needs_user'),
  summary: z.string().check(maxLength(500)),
  question: UserQuestionSchema,
  /** The message that the question came from, when it was passed on. */
  sourceMessageId: IdSchema.optional(),
  /** The program decides between the options: an answer in own words would mean nothing. */
  fixedOptions: z.boolean().optional(),
  answer: z
    .strictObject({ text: z.string().check(maxLength(4000)), optionId: optionId.optional(), answeredAt: datetime })
    .optional(),
})
export type UserQuestionPause = z.infer<typeof UserQuestionPauseSchema>

const AnswerTextSchema = z.string().check(maxLength(4000))

/** What a message says to whoever reads the conversation: its Bot is told an answer together with the question. */
export function saidText(message: Pick<Message, 'role' | 'content' | 'usage'>): string {
  const answer = message.role === 'user' ? AnswerTextSchema.safeParse(recordedFact(message, 'questionAnswerText')).data : undefined
  return answer ?? message.content
}

/** What a reply stopped to ask, answered or not. */
export const userQuestionPause = (message: Pick<Message, 'usage'>): UserQuestionPause | undefined =>
  UserQuestionPauseSchema.safeParse(recordedFact(message, 'executionPause')).data
