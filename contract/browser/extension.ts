import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'

/** Whether Bots can work in the person's own browser. */
export const BrowserExtensionStatusSchema = z.strictObject({
  defaultBrowser: z
    .strictObject({ id: z.enum(['chrome', 'edge', 'brave', 'chromium', 'firefox', 'safari', 'other']), name: z.string().check(maxLength(100)) })
    .nullable(),
  supported: z.boolean(),
  extension: z.enum(['connected', 'installed', 'not_installed', 'unsupported']),
  /** Whose browser Bots use. */
  preference: z.enum(['user', 'bot']),
  /** Why this installation has not made itself known to the browser. */
  registration: z.string().check(maxLength(100)).optional(),
})
export type BrowserExtensionStatus = z.infer<typeof BrowserExtensionStatusSchema>

export const BrowserExtensionMethods = {
  'browserExtension.status': { params: noParams, result: BrowserExtensionStatusSchema },
} as const satisfies MethodTable

export const BrowserExtensionEvents = {
  'browserExtension.changed': BrowserExtensionStatusSchema,
} as const satisfies EventTable
