import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime, datetimeWithOffset } from '../common/time.ts'

export const DRAFT_CONTENT_LIMIT = 64 * 1024

export const DraftContentSchema = z
  .string()
  .refine((text) => new TextEncoder().encode(text).length <= DRAFT_CONTENT_LIMIT, 'Draft content exceeds 64KiB')

/** "unknown": the send began, and how it ended could not be learned. */
export const DraftStatusSchema = z.enum(['pending', 'sending', 'sent', 'discarded', 'expired', 'failed', 'unknown'])
export type DraftStatus = z.infer<typeof DraftStatusSchema>

export const CalendarDraftContentSchema = z.strictObject({
  title: z.string().min(1).check(maxLength(512)),
  start: datetimeWithOffset.max(64),
  end: datetimeWithOffset.max(64),
  calendarId: z.string().check(maxLength(4096)).optional(),
  location: z.string().check(maxLength(1024)).optional(),
  notes: z.string().check(maxLength(8192)).optional(),
  allDay: z.boolean().optional(),
})
export type CalendarDraftContent = z.infer<typeof CalendarDraftContentSchema>

const argument = z.string().min(1).check(maxLength(200))

/** Which arguments of a tool hold what is sent and where it goes. */
export const DraftBindingSchema = z
  .strictObject({
    contentField: argument,
    targetField: argument,
    targetTemplate: z
      .string()
      .min(1)
      .check(maxLength(4096))
      .regex(/\{[A-Za-z][A-Za-z0-9_]*\}/, 'Draft target template requires a field placeholder')
      .optional(),
  })
  .refine(({ contentField, targetField }) => contentField !== targetField)
export type DraftBinding = z.infer<typeof DraftBindingSchema>

/** What an approval card says about what would be sent. */
export const DraftMetadataSchema = z.strictObject({
  /** In whose name it goes out. */
  identity: z.enum(['user', 'bot']),
  connectorName: z.string().min(1).check(maxLength(200)).optional(),
  target: z.string().min(1).check(maxLength(4096)),
  connectorId: IdSchema,
  tool: z.string().min(1).check(maxLength(4096)),
  revision: z.int().positive(),
  catalogVersion: countSchema,
  contentDigest: DigestSchema,
  contentLength: z.int().min(0).max(DRAFT_CONTENT_LIMIT),
  operation: z.literal('calendar_create').optional(),
  editable: z.boolean(),
  canRememberTool: z.boolean().optional(),
  canRememberTarget: z.boolean(),
})
export type DraftMetadata = z.infer<typeof DraftMetadataSchema>

/** Something that a Bot would send out, held back until the person decides. */
export const DraftViewSchema = z.strictObject({
  approvalId: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema,
  draft: DraftMetadataSchema,
  edited: z.boolean(),
  status: DraftStatusSchema,
  createdAt: datetime,
  expiresAt: datetime,
  resolvedAt: datetime.nullable(),
})
export type DraftView = z.infer<typeof DraftViewSchema>
