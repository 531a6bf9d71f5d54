import * as z from 'zod'

import { ChatSendSchema, ChatSentSchema } from './app/chat.ts'
import { AttachmentSchema } from './attachments/attachment.ts'
import { envelopeSchema } from './rpc/envelope.ts'
import { resumeParamsSchema } from './rpc/frames.ts'
import { joinTables, type EventTable, type MethodTable } from './rpc/tables.ts'
import { coreEvents, coreMethods } from './tables.generated.ts'

/** The events of the brain's core. */
export const KernelEvents = coreEvents satisfies EventTable

export const KernelEventEnvelopeSchema = envelopeSchema(KernelEvents)

/** The methods of the brain's core, with what it says otherwise than the whole. */
export const KernelMethods = joinTables(coreMethods, {
  'chat.send': { params: ChatSendSchema, result: ChatSentSchema.extend({ attachments: z.array(AttachmentSchema).max(10).optional() }) },
  'events.resume': { params: resumeParamsSchema, result: z.array(KernelEventEnvelopeSchema) },
}) satisfies MethodTable
