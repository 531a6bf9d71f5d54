import * as z from 'zod'

import { changedPath } from '../changes/status.ts'
import { DigestSchema } from '../common/digest.ts'
import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { PREVIEW_KINDS } from './kind.ts'

const attachment = { attachmentId: IdSchema, messageId: IdSchema }
/** The path as it is named among the run's changes. */
const changedFile = { runId: IdSchema, path: changedPath }

/** A file that can be shown beside a conversation: it came with a message, or a run changed it. */
export const PreviewSourceSchema = z.union([z.strictObject(attachment), z.strictObject(changedFile)])
export type PreviewSource = z.infer<typeof PreviewSourceSchema>

const request = {
  requestId: IdSchema,
  /** What was shown last; the file must still be that. */
  expectedRevision: DigestSchema.optional(),
}

export const PreviewFileSchema = z.strictObject({
  kind: z.enum(PREVIEW_KINDS),
  /** Another one whenever the file's content is another. */
  revision: DigestSchema,
  /** Of Markdown and code. */
  text: z.string().optional(),
  /** Of everything else, in base64. */
  data: z.string().optional(),
  /** The data is a text after all, compressed with gzip for its way: a long one would take very long. */
  packed: z.literal(true).optional(),
  /** How many characters there are in all, where that is more than this answer holds. */
  length: countSchema.optional(),
})
export type PreviewFile = z.infer<typeof PreviewFileSchema>

export const PreviewMethods = {
  'preview.read': {
    params: z.union([z.strictObject({ ...attachment, ...request }), z.strictObject({ ...changedFile, ...request })]),
    result: PreviewFileSchema,
  },
  /** What follows from that character on, of a long file that was just begun. */
  'preview.readOn': { params: z.strictObject({ requestId: IdSchema, from: countSchema }), result: z.strictObject({ part: z.string() }) },
  'preview.cancel': { params: z.strictObject({ requestId: IdSchema }), result: ok },
  /** Opens the file with the system's program for it; one that would run is shown in its folder instead. */
  'preview.open': { params: PreviewSourceSchema, result: ok },
} as const satisfies MethodTable
