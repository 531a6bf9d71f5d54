/*
 * Describes the readable content of three document formats and the preview that carries a part of
 * it. A document is one of three kinds: blocks, sheets or slides, each with its own bounds. The
 * preview wraps that content with its revision, warnings and position, so a reader can tell
 * whether more remains.
 */
import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { countSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'

export const OfficeFormatSchema = z.enum(['docx', 'xlsx', 'pptx'])

/**
 * Gives a fresh string schema with an upper bound only; empty text passes unless the caller adds
 * min(1).
 */
const text = (maximum: number) => z.string().check(maxLength(maximum))
const cellText = text(10_000)
const id = text(100).optional()

/**
 * A heading that comes without a level is parsed as level 1, so code behind the parser can rely on
 * the field. Rows of a table may differ in length.
 */
export const OfficeBlockSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('paragraph'), id, text: text(100_000) }),
  z.strictObject({ type: z.literal('heading'), id, text: text(100_000), level: z.int().min(1).max(6).default(1) }),
  z.strictObject({ type: z.literal('table'), id, rows: z.array(z.array(cellText).max(50)).max(1000) }),
])

/**
 * A formula is an object so that it can't be confused with text that merely looks like one.
 * Without a known result, cachedValue is left out; null is refused there.
 */
export const OfficeCellSchema = z.union([
  cellText,
  z.number(),
  z.boolean(),
  z.null(),
  /** As it was computed last. */
  z.strictObject({ formula: text(2000).min(1), cachedValue: z.union([cellText, z.number(), z.boolean()]).optional() }),
])
export type OfficeCell = z.infer<typeof OfficeCellSchema>

export const OfficeSheetSchema = z.strictObject({ name: text(31).min(1), rows: z.array(z.array(OfficeCellSchema).max(100)).max(5000) })

/** What is written in a document, without its looks. */
export const OfficeContentSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('docx'), title: text(500).optional(), blocks: z.array(OfficeBlockSchema).max(2000) }),
  z.strictObject({ kind: z.literal('xlsx'), sheets: z.array(OfficeSheetSchema).min(1).max(50) }),
  z.strictObject({ kind: z.literal('pptx'), slides: z.array(z.strictObject({ id, title: text(500).optional(), text: text(100_000).optional() })).min(1).max(200) }),
])
export type OfficeContent = z.infer<typeof OfficeContentSchema>

/** A part of a document. */
export const OfficePreviewSchema = z.strictObject({
  format: OfficeFormatSchema,
  /** Another one whenever the document is another. */
  revision: DigestSchema,
  content: OfficeContentSchema,
  warnings: z.array(text(500)).max(30),
  truncated: z.boolean(),
  /** Blocks, slides, or rows of the sheet. */
  total: countSchema,
  sheetNames: z.array(text(31)).max(50).optional(),
  sheetIndex: countSchema.optional(),
})
export type OfficePreview = z.infer<typeof OfficePreviewSchema>
