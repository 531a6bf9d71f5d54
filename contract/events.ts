import { AppEvents } from './app/events.ts'
import { BotEvents } from './bots/methods.ts'
import { ChatEvents } from './chat/events.ts'
import { ModelProviderEvents } from './providers/methods.ts'
import { envelopeSchema } from './rpc/envelope.ts'
import type { EventTable } from './rpc/tables.ts'
import { SidebarEvents } from './sidebar/methods.ts'
import { ToolCallEvents } from './tools/events.ts'

// In both joins a later table replaces what an earlier one says about the same name.

/** The events of the brain's core. */
export const KernelEvents = {
  ...ToolCallEvents,
  ...ChatEvents,
  ...BotEvents,
  ...SidebarEvents,
  ...AppEvents,
} as const satisfies EventTable

/** All events; every boundary checks against these. */
export const Events = {
  ...KernelEvents,
  ...ModelProviderEvents,
} as const satisfies EventTable
export type Events = typeof Events

export const KernelEventEnvelopeSchema = envelopeSchema(KernelEvents)
export const EventEnvelopeSchema = envelopeSchema(Events)
