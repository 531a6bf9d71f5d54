import { type BrowserFrameMessage, BrowserFrameMessageSchema } from '#contract/browser/frames.ts'

/** Between owner and windows everything is JSON, so a picture's bytes go as text. */
export const encodeFrameWire = (message: BrowserFrameMessage): unknown =>
  message.type === 'frame' ? { ...message, data: Buffer.from(message.data).toString('base64') } : message

/** Nothing for what is no such message. */
export function decodeFrameWire(value: unknown): BrowserFrameMessage | undefined {
  const hasText = typeof value === 'object' && value !== null && 'data' in value && typeof value.data === 'string'
  return BrowserFrameMessageSchema.safeParse(hasText ? { ...value, data: Buffer.from(String(value.data), 'base64') } : value).data
}
