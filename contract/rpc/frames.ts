import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

const version = z.literal('2.0')

export const requestIdSchema = z.union([z.string(), z.int(), z.null()])
export type RequestId = z.infer<typeof requestIdSchema>

/** A request, or without an id a notification: an event, or a call that wants no answer. */
export const requestSchema = z.strictObject({
  jsonrpc: version,
  id: requestIdSchema.optional(),
  method: z.string(),
  params: z.unknown().optional(),
})
export type RpcRequest = z.infer<typeof requestSchema>

export const successSchema = z.strictObject({ jsonrpc: version, id: requestIdSchema, result: z.unknown() })
export type RpcSuccess = z.infer<typeof successSchema>

const failure = { code: z.int(), message: z.string() }

/** What a peer accepts that was given no schema for an error's data. */
export const rpcErrorSchema = z.strictObject({
  jsonrpc: version,
  id: requestIdSchema,
  error: z.strictObject(failure),
})
export const rpcErrorWithDataSchema = z.strictObject({
  jsonrpc: version,
  id: requestIdSchema,
  error: z.strictObject({ ...failure, data: z.unknown().optional() }),
})
export type RpcFailure = z.infer<typeof rpcErrorWithDataSchema>

export type RpcMessage = RpcRequest | RpcSuccess | RpcFailure

/** The number of an event; 0 stands before the first. */
export const SequenceSchema = z.int().nonnegative()

export const eventParamsSchema = z.strictObject({ seq: SequenceSchema.min(1), payload: z.unknown() })

/** One numbered event as it travels and as a history keeps it. */
export interface EventMessage {
  jsonrpc: '2.0'
  method: string
  params: z.infer<typeof eventParamsSchema>
}

export const resumeParamsSchema = z.strictObject({ afterSeq: SequenceSchema })

export const PortRequestIdSchema = z.string().min(1).check(maxLength(128))

/** From the calling side: the call with this id has been given up. */
export const PortCancelMessageSchema = z.strictObject({ $veskbot: z.literal('rpc.cancel'), id: PortRequestIdSchema })
export type PortCancelMessage = z.infer<typeof PortCancelMessageSchema>

/** From the serving side: one partial result, or with `done` the end of them, before the answer itself. */
export const PortStreamMessageSchema = z.strictObject({
  $veskbot: z.literal('rpc.stream'),
  id: PortRequestIdSchema,
  sequence: z.int().nonnegative(),
  done: z.boolean(),
  chunk: z.unknown().optional(),
})
export type PortStreamMessage = z.infer<typeof PortStreamMessageSchema>

export const PortReservedMessageSchema = z.discriminatedUnion('$veskbot', [PortCancelMessageSchema, PortStreamMessageSchema])
export type PortReservedMessage = z.infer<typeof PortReservedMessageSchema>
