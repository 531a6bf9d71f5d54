import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'

/** Work that was to go on by itself and waits in a topic since the program was interrupted. */
export const ContinuationPendingSchema = z.strictObject({ conversationId: IdSchema, count: countSchema })
export type ContinuationPending = z.infer<typeof ContinuationPendingSchema>
