import * as z from 'zod'

import { ThumbnailContentSchema } from '../attachments/attachment.ts'
import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { GitOidSchema } from './git.ts'
import { changedPath, lineCounts } from './status.ts'

/** Which two versions of a file are compared: what isn't committed, one commit, or one run. */
export const VersionPairFields = {
  scope: z.enum(['uncommitted', 'commit', 'turn']),
  commit: GitOidSchema.optional(),
  runId: IdSchema.optional(),
}

export const isVersionPair = ({ scope, commit, runId }: { scope: string; commit?: string | undefined; runId?: string | undefined }): boolean =>
  (scope === 'commit') === (commit !== undefined) && (scope === 'turn') === (runId !== undefined)

export const INVALID_VERSION_PAIR = 'Scope requires its commit or runId'

export const DiffHunkSchema = z.strictObject({
  index: countSchema,
  header: nameSchema,
  oldStart: countSchema,
  oldLines: countSchema,
  newStart: countSchema,
  newLines: countSchema,
  /** Each begins with the sign that says what became of it. */
  lines: z.array(z.string()).max(100_000),
  /** Named when the hunk is taken back, so that no other is. */
  digest: DigestSchema,
})
export type DiffHunk = z.infer<typeof DiffHunkSchema>

const oneLine = (maximum: number) => z.string().check(maxLength(maximum)).regex(/^[^\0\r\n]*$/)

export const OfficeChangeKindSchema = z.enum([
  'slide', 'shape', 'paragraph', 'table', 'comment', 'revision', 'sheet', 'cell_range', 'chart', 'pivot',
])

export const OfficeChangeItemSchema = z.strictObject({
  id: oneLine(120).min(1),
  kind: OfficeChangeKindSchema,
  page: countSchema.nullable(),
  /** Of the sheet, slide or shape. */
  name: oneLine(200).nullable(),
  /** The cells, such as A1:C4. */
  area: oneLine(60).nullable(),
  before: z.string().nullable(),
  after: z.string().nullable(),
  retractable: z.boolean(),
})
export type OfficeChangeItem = z.infer<typeof OfficeChangeItemSchema>

export const OfficeChangesSchema = z.strictObject({
  items: z.array(OfficeChangeItemSchema).max(200),
  omitted: countSchema,
  /** Of the newer version. */
  digest: DigestSchema,
})

export const ChangesDiffSchema = z.strictObject({
  path: changedPath,
  binary: z.boolean(),
  /** Only counted. */
  tooLarge: z.boolean(),
  unavailable: z.enum(['command', 'snapshot_missing']).nullable(),
  ...lineCounts,
  hunks: z.array(DiffHunkSchema).max(10_000),
  office: OfficeChangesSchema.optional(),
})
export type ChangesDiff = z.infer<typeof ChangesDiffSchema>

export const MAX_READ_LINES = 2000

export const ChangesLinesSchema = z.strictObject({
  lines: z.array(z.string()).max(MAX_READ_LINES),
  /** Of the newer version; null when it can't be read as text. */
  total: countSchema.nullable(),
})

export const ChangesImageSideSchema = z.discriminatedUnion('state', [
  z.strictObject({
    state: z.literal('ok'),
    mimeType: z.string().regex(/^image\/[a-z0-9.+-]+$/),
    bytes: countSchema,
    width: countSchema.nullable(),
    height: countSchema.nullable(),
    thumbnail: ThumbnailContentSchema,
  }),
  z.strictObject({ state: z.literal('missing') }),
  z.strictObject({ state: z.literal('too_large'), bytes: countSchema }),
  z.strictObject({ state: z.literal('unsupported') }),
])
export type ChangesImageSide = z.infer<typeof ChangesImageSideSchema>
