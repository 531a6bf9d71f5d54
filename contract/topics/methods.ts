import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { PageSchema } from '../common/page.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { ConversationSchema } from './conversation.ts'

/** A Bot's topic as lists show it. */
export const TopicSchema = ConversationSchema.extend({
  isCurrent: z.boolean().optional(),
  workplaceFolderName: z.string().optional(),
})
export type Topic = z.infer<typeof TopicSchema>

export const topicTitle = z.string().trim().min(1).check(maxLength(200))

const topicParams = z.strictObject({ botId: IdSchema, topicId: IdSchema })

export const TopicMethods = {
  /** The latest first. Archived topics are listed apart from the others, never among them. */
  'topics.list': {
    params: PageSchema.extend({
      botId: IdSchema,
      query: z.string().trim().check(maxLength(200)).optional(),
      archived: z.boolean().optional(),
      /** Only those brought in by one import. */
      importId: IdSchema.optional(),
      /** Only those with messages. */
      withMessages: z.boolean().optional(),
      currentOnly: z.boolean().optional(),
    }),
    result: z.array(TopicSchema).max(200),
  },
  'topics.create': { params: z.strictObject({ botId: IdSchema }), result: TopicSchema },
  'topics.rename': { params: topicParams.extend({ title: topicTitle }), result: TopicSchema },
  'topics.archive': { params: topicParams, result: TopicSchema },
  'topics.restore': { params: topicParams, result: TopicSchema },
  /** Makes the topic the Bot's current one. */
  'topics.switch': { params: topicParams, result: TopicSchema },
  /** Null for a topic that is not among the Bot's active ones. */
  'topics.metadata': { params: topicParams, result: TopicSchema.nullable() },
} as const satisfies MethodTable
