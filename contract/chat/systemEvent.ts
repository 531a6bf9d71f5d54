import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import type { Message } from './message.ts'

/** The facts of a message that nobody wrote: something happened in the topic, which its Bot is told of. */
export const SystemEventSchema = z.discriminatedUnion('trigger', [
  z.object({
    systemEvent: z.literal(true),
    trigger: z.literal('background_finished'),
    backgroundCommandIds: z.array(IdSchema).max(32),
    backgroundBotId: IdSchema,
  }),
  /** The commands that ended because the program was started anew. */
  z.object({
    systemEvent: z.literal(true),
    trigger: z.literal('background_restart'),
    stopped: countSchema,
    unverified: countSchema,
  }),
])
export type SystemEvent = z.infer<typeof SystemEventSchema>

/** What a message tells that nobody wrote. */
export const systemEventOf = ({ role, usage }: Pick<Message, 'role' | 'usage'>): SystemEvent | undefined => (role === 'user' ? SystemEventSchema.safeParse(usage).data : undefined)
