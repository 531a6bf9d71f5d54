/*
 * Defines how a part of an office document is requested and how such a request is cancelled. The
 * requestId sent with a preview is the one that a cancellation names.
 */
import * as z from 'zod'

import { changedPath } from '../changes/status.ts'
import { DigestSchema } from '../common/digest.ts'
import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { OfficePreviewSchema } from './content.ts'

/**
 * Spread into both forms of the preview request, so paging works alike for attachments and for
 * files of a run.
 */
const request = {
  requestId: IdSchema,
  /** What was read last; the document must still be that. */
  expectedRevision: DigestSchema.optional(),
  page: countSchema.optional(),
  sheet: countSchema.optional(),
  offset: countSchema.optional(),
  limit: z.int().min(1).max(200).optional(),
}

/**
 * Each form is strict: an attachmentId together with a runId fits neither.
 */
export const OfficePreviewMethods = {
  /** What is written in a document, part by part. */
  'office.preview': {
    params: z.union([
      z.strictObject({ attachmentId: IdSchema, messageId: IdSchema, ...request }),
      z.strictObject({ runId: IdSchema, path: changedPath, ...request }),
    ]),
    result: OfficePreviewSchema,
    timeoutMs: 60_000,
  },
  'office.cancel': { params: z.strictObject({ requestId: IdSchema }), result: ok },
} as const satisfies MethodTable
