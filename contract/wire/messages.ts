import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { requestIdSchema } from '../rpc/frames.ts'
import { AcpErrorSchema } from './acp.ts'
import { BackgroundControlSchema } from './control.ts'
import { protocolSchema, tokenSchema } from './descriptor.ts'

/** Carried only: whoever receives it knows its form. */
const carried = z.unknown()

const auth = z.strictObject({
  kind: z.literal('auth'),
  clientKind: z.literal('acp').optional(),
  pid: z.int().positive(),
  protocol: protocolSchema,
  version: z.string().check(maxLength(100)),
  token: tokenSchema,
  instance: z.uuid(),
})

const reply = z.strictObject({
  kind: z.literal('reply'),
  id: z.uuid(),
  ok: z.boolean(),
  result: carried.optional(),
  code: z.int().min(-32_768).max(-32_000).optional(),
})

const frameAcknowledgement = z.strictObject({
  kind: z.literal('browser-frame-ack'),
  groupId: IdSchema.optional(),
  botId: z.string().min(1).check(maxLength(100)),
  seq: countSchema,
})
export type FrameAcknowledgement = z.infer<typeof frameAcknowledgement>

/**
 * A piece of a request whose parameters are long, such as files that a person sends. The owner hands the pieces on as they
 * come: read as a whole, they would keep it from everybody else.
 */
export const BusinessPartSchema = z.strictObject({
  kind: z.literal('business-part'),
  transfer: z.uuid(),
  /** With the first piece. */
  request: z.strictObject({ id: requestIdSchema, method: z.string().check(maxLength(100)) }).optional(),
  /** Of the parameters' JSON. */
  text: z.string(),
  last: z.boolean(),
})
export type BusinessPart = z.infer<typeof BusinessPartSchema>

/** Every message between the owner and its clients. */
export const BackgroundWireSchema = z.discriminatedUnion('kind', [
  auth,
  z.strictObject({ kind: z.literal('ready'), instance: z.uuid() }),
  z.strictObject({ kind: z.enum(['ping', 'pong', 'open']) }),
  z.strictObject({ kind: z.literal('control'), id: z.uuid(), control: BackgroundControlSchema }),
  reply,
  /** Between a window and the brain. */
  z.strictObject({ kind: z.literal('business'), message: carried }),
  BusinessPartSchema,
  /** Between the owner and the host services of the interface process. */
  z.strictObject({ kind: z.literal('gui'), message: carried }),
  z.strictObject({ kind: z.literal('status'), state: carried }),
  z.strictObject({ kind: z.literal('settings'), settings: carried }),
  z.strictObject({ kind: z.literal('island'), presentation: carried }),
  z.strictObject({ kind: z.literal('quit'), stop: z.boolean().optional() }),
  z.strictObject({ kind: z.literal('browser-frame'), message: carried }),
  frameAcknowledgement,
  z.strictObject({ kind: z.literal('acp'), message: carried }),
  z.strictObject({ kind: z.literal('acp-error'), code: AcpErrorSchema }),
])
export type BackgroundWire = z.infer<typeof BackgroundWireSchema>
