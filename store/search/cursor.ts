import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'

import { refuse } from '../base/errors.ts'

const CursorSchema = z.strictObject({ at: z.string().check(maxLength(64)), row: z.int() })

/** The last message that a page has reached: its time, and its row where times are equal. */
export type Cursor = z.infer<typeof CursorSchema>

export const encodeCursor = ({ at, row }: Cursor): string => Buffer.from(JSON.stringify({ at, row })).toString('base64url')

export function decodeCursor(text: string): Cursor {
  try {
    return CursorSchema.parse(JSON.parse(Buffer.from(text, 'base64url').toString()))
  } catch {
    return refuse('Invalid search cursor')
  }
}
