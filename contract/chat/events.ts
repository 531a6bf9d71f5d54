/*
 * Defines what is sent out while a conversation's runs proceed: whole messages, pieces of text,
 * pictures, the end or failure of a reply, and the state of the run. All of them carry the route
 * fields, and those about a reply also name its run and message, so that a receiver can tell which
 * reply a piece belongs to.
 */
import * as z from 'zod'

import { AttachmentSchema } from '../attachments/attachment.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { MAX_GENERATED_IMAGES } from '../images/generation.ts'
import type { EventTable } from '../rpc/tables.ts'
import { AgentErrorCodeSchema } from '../runs/errorCode.ts'
import { MessageSchema } from './message.ts'
import { ChatRouteFields } from './route.ts'

/**
 * Both ids are required here. Events that can occur without a run, such as an idle status, list
 * their fields themselves with a nullable runId instead of spreading this.
 */
const reply = { ...ChatRouteFields, runId: IdSchema, messageId: IdSchema }

/**
 * The objects are strict, so a field that isn't listed makes the event invalid. In the activity
 * event the phase picks the shape: "characters" is accepted with "preparing_tool" but refused with
 * "executing_tool".
 */
export const ChatEvents = {
  /** A new or changed message. */
  'chat.message': z.strictObject({
    ...ChatRouteFields,
    runId: IdSchema.nullable(),
    messageId: IdSchema,
    message: MessageSchema,
  }),
  /** The next piece of a reply's text. */
  'chat.delta': z.strictObject({ ...reply, text: z.string(), newReply: z.boolean().optional() }),
  'chat.attachments': z.strictObject({ ...reply, attachments: z.array(AttachmentSchema).max(MAX_GENERATED_IMAGES) }),
  'chat.done': z.strictObject({ ...reply, usage: z.json().optional(), stopReason: nameSchema }),
  'chat.error': z.strictObject({ ...reply, code: AgentErrorCodeSchema, message: z.string() }),
  /** The state of one run; without a run, the Bot has nothing to do in that conversation. */
  'chat.status': z.strictObject({
    ...ChatRouteFields,
    runId: IdSchema.nullable(),
    messageId: IdSchema.optional(),
    state: z.enum(['idle', 'queued', 'running', 'waiting', 'stopping']),
    compacting: z.literal(true).optional(),
    reconnecting: z.strictObject({ attempt: z.int().positive(), maxAttempts: z.int().positive() }).optional(),
  }),
  /** What a running reply is doing at this moment. */
  'chat.activity': z.discriminatedUnion('phase', [
    z.strictObject({ ...reply, phase: z.literal('waiting_model'), readingWindow: z.literal(true).optional() }),
    z.strictObject({ ...reply, phase: z.literal('preparing_tool'), tool: nameSchema, characters: countSchema }),
    z.strictObject({ ...reply, phase: z.literal('executing_tool'), tool: nameSchema }),
    z.strictObject({ ...reply, phase: z.literal('clear') }),
  ]),
} as const satisfies EventTable
