import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'

/** What a Bot found among the messages; its step shows this. */
export const ReadMessagesSearchResultSchema = z.strictObject({
  items: z.array(
    z.strictObject({
      title: z.string(),
      conversationId: IdSchema,
      createdAt: datetime,
      snippet: z.string(),
      importedFrom: z.strictObject({ source: z.string() }).optional(),
      source: z.discriminatedUnion('kind', [
        z.strictObject({ kind: z.literal('dm'), botId: IdSchema, messageId: IdSchema }),
        z.strictObject({ kind: z.literal('group'), groupId: IdSchema, messageId: IdSchema }),
      ]),
    }),
  ),
  /** Older messages may be missing, since the index is still being filled. */
  backfillPending: z.boolean(),
})
export type ReadMessagesSearchResult = z.infer<typeof ReadMessagesSearchResultSchema>
