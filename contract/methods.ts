import * as z from 'zod'

import { ChatSentSchema } from './app/chat.ts'
import { AttachmentSchema } from './attachments/attachment.ts'
import { EventEnvelopeSchema, KernelEventEnvelopeSchema } from './events.ts'
import { resumeParamsSchema } from './rpc/frames.ts'
import type { MethodTable } from './rpc/tables.ts'
import { capabilityMethods, coreMethods } from './tables.generated.ts'

// The areas' tables are gathered by themselves. Only what the core and the whole say differently stands here.

/** The methods of the brain's core. */
export const KernelMethods = {
  ...coreMethods,
  'chat.send': {
    ...coreMethods['chat.send'],
    result: ChatSentSchema.extend({ attachments: z.array(AttachmentSchema).max(10).optional() }),
  },
  'events.resume': { params: resumeParamsSchema, result: z.array(KernelEventEnvelopeSchema) },
} as const satisfies MethodTable

/** All methods of the brain; every boundary checks against these. */
export const Methods = {
  ...coreMethods,
  ...capabilityMethods,
  'events.resume': { params: resumeParamsSchema, result: z.array(EventEnvelopeSchema) },
} as const satisfies MethodTable
export type Methods = typeof Methods
