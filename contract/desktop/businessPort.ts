import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

/** Requests of the page that travel to the owner at once. */
export const GUI_RPC_CAPACITY = 16
/** Requests that may wait behind them. */
export const GUI_RPC_QUEUE_LIMIT = 64

const reservations: Readonly<Record<string, number>> = {
  'chat.abort': 0,
  'approvals.resolve': 1,
  'groups.files.cancel': 1,
  'providers.cancelLogin': 1,
  'teams.cancel': 1,
  'memory.cancelSortIntoPlace': 1,
}

/** How many places a method leaves free, so that a person can still cancel or stop something when all others are taken. */
export function guiRpcReservation(method: string): number {
  return (Object.hasOwn(reservations, method) ? reservations[method] : undefined) ?? 2
}

const id = z.union([z.string().check(maxLength(100)), z.int(), z.null()])

export const GuiRpcRequestSchema = z.strictObject({
  jsonrpc: z.literal('2.0'),
  id,
  method: z.string().check(maxLength(100)),
  params: z.unknown().optional(),
})
export type GuiRpcRequest = z.infer<typeof GuiRpcRequestSchema>

/** What the page posts on a port that was delivered as "scheduled". */
export const GuiRpcDispatchSchema = z.discriminatedUnion('kind', [
  /** The deadline is in milliseconds since 1970. */
  z.strictObject({ kind: z.literal('request'), message: GuiRpcRequestSchema, deadline: z.int().nonnegative() }),
  z.strictObject({ kind: z.literal('cancel'), id }),
  /** The page gives up all of its requests. */
  z.strictObject({ kind: z.literal('dispose') }),
])
export type GuiRpcDispatch = z.infer<typeof GuiRpcDispatchSchema>
