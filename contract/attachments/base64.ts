import * as z from 'zod'


/** The number of bytes that a base64 text stands for. */
export function base64Bytes(text: string): number {
  const padding = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0
  return (text.length / 4) * 3 - padding
}

/** Base64 data of at most this many decoded bytes. */
export function base64Schema(byteLimit: number, { allowEmpty = false } = {}) {
  return z
    .string()
    .min(allowEmpty ? 0 : 4, { abort: true })
    .max(4 * Math.ceil(byteLimit / 3), { abort: true })
    .regex(/^[A-Za-z0-9+/]*={0,2}$/, { abort: true })
    .refine((text) => text.length % 4 === 0, { error: 'Invalid base64 length', abort: true })
    .refine((text) => base64Bytes(text) <= byteLimit, 'Attachment too large')
}
