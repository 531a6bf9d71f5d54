import * as z from 'zod'

import { AppChatMethods, ChatSentSchema } from './app/chat.ts'
import { AppMethods } from './app/methods.ts'
import { AppProfileMethods } from './app/profile.ts'
import { AttachmentSchema } from './attachments/attachment.ts'
import { BotMethods } from './bots/methods.ts'
import { ChatAdditionMethods } from './chat/additions.ts'
import { EventEnvelopeSchema, KernelEventEnvelopeSchema } from './events.ts'
import { ModelProviderMethods } from './providers/methods.ts'
import { resumeParamsSchema } from './rpc/frames.ts'
import type { MethodTable } from './rpc/tables.ts'
import { SearchMethods } from './search/methods.ts'
import { SidebarMethods } from './sidebar/methods.ts'
import { TopicMethods } from './topics/methods.ts'

// In both joins a later table replaces what an earlier one says about the same name.

/** The methods of the brain's core. */
export const KernelMethods = {
  ...ChatAdditionMethods,
  ...BotMethods,
  ...TopicMethods,
  ...SidebarMethods,
  ...SearchMethods,
  ...AppProfileMethods,
  ...AppMethods,
  'chat.send': {
    ...AppChatMethods['chat.send'],
    result: ChatSentSchema.extend({ attachments: z.array(AttachmentSchema).max(10).optional() }),
  },
  'events.resume': { params: resumeParamsSchema, result: z.array(KernelEventEnvelopeSchema) },
} as const satisfies MethodTable

/** All methods that the brain serves; every boundary checks against these. */
export const Methods = {
  ...KernelMethods,
  ...ModelProviderMethods,
  ...AppMethods,
  'events.resume': { params: resumeParamsSchema, result: z.array(EventEnvelopeSchema) },
} as const satisfies MethodTable
export type Methods = typeof Methods
