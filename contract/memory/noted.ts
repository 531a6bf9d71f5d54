/*
 * Validates the notes recorded with a message's usage as one list, so a single malformed entry, or
 * one more than MAX_NOTED, gives undefined for the whole and not a shortened list.
 */
import * as z from 'zod'

import type { Message } from '../chat/message.ts'
import { recordedFact } from '../chat/usage.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'

export const MAX_NOTED = 5

const MemoryNotedSchema = z.array(z.strictObject({ id: IdSchema, text: z.string().min(1).check(maxLength(500)) })).max(MAX_NOTED)
export type MemoryNoted = z.infer<typeof MemoryNotedSchema>

/** What a reply has noted for later. */
export const memoryNoted = (message: Pick<Message, 'usage'>): MemoryNoted | undefined =>
  MemoryNotedSchema.safeParse(recordedFact(message, 'memoryNoted')).data
