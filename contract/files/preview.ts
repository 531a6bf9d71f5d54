import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

/** A file as the pages can show it: played or drawn from its bytes. */
export const PreviewFileSchema = z.strictObject({
  kind: z.enum(['video', 'audio', 'svg']),
  mimeType: z.string(),
  size: countSchema,
  /** In Base64. */
  data: z.string(),
})
export type PreviewFile = z.infer<typeof PreviewFileSchema>

export const PreviewMethods = {
  'preview.read': {
    params: z.strictObject({ attachmentId: IdSchema, messageId: IdSchema, requestId: z.uuid() }),
    result: PreviewFileSchema,
    timeoutMs: 30_000,
  },
} as const satisfies MethodTable
