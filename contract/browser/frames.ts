import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'

/** The largest picture that is passed on. */
export const BROWSER_FRAME_MAX_BYTES = 512 * 1024

/** Of a Bot's own browser, or of the one that it has in a group. */
const scope = { botId: IdSchema, groupId: IdSchema.optional() }
const size = z.int().min(1).max(8192)
const tabIdSchema = z.string().regex(/^[\w-]{1,64}$/)

/** A tab as the strip above the picture shows it. */
export const BrowserFrameTabSchema = z.strictObject({
  id: tabIdSchema,
  url: z.string().check(maxLength(2048)).refine(plainText),
  title: z.string().check(maxLength(500)).refine(plainText),
  active: z.boolean(),
  loading: z.boolean(),
  /** Why its page did not load, as the browser names it. */
  error: z.string().regex(/^ERR_[A-Z\d_]{1,80}$/).optional(),
  /** Remembered of a browser that sleeps. */
  sleeping: z.boolean().optional(),
})

/** What a page that watches a Bot's browser is sent. */
export const BrowserFrameMessageSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('frame'),
    ...scope,
    tabId: tabIdSchema,
    seq: countSchema,
    documentId: IdSchema.optional(),
    mimeType: z.literal('image/jpeg'),
    width: size,
    height: size,
    data: z.instanceof(Uint8Array).refine(({ length }) => length > 0 && length <= BROWSER_FRAME_MAX_BYTES),
  }),
  z.strictObject({ type: z.literal('tabs'), ...scope, tabs: z.array(BrowserFrameTabSchema).max(50), takeover: z.boolean() }),
  z.strictObject({ type: z.literal('end'), ...scope, reason: z.enum(['hidden', 'closed', 'idle', 'error']) }),
])
export type BrowserFrameMessage = z.infer<typeof BrowserFrameMessageSchema>

/** The page has drawn this picture and all before it. */
export const BrowserFrameAckSchema = z.strictObject({ type: z.literal('ack'), seq: countSchema, groupId: IdSchema.optional() })

/** Names the browser that a Bot has for itself, or in a group. */
export const browserProfileKey = (botId: string, groupId?: string): string => (groupId === undefined ? botId : `${botId}@${groupId}`)
