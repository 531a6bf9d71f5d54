/*
 * Bounds what one message may hold, field by field, and adds the check across fields that a schema
 * built from them needs as a refinement.
 */
import * as z from 'zod'

import { AttachmentInputSchema } from '../attachments/attachment.ts'
import { MAX_ATTACHMENTS } from '../attachments/limits.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_MESSAGE_TEXT } from './limits.ts'

/** What a person says and hands over with one message. */
export const MessageContentFields = {
  text: z.string().check(maxLength(MAX_MESSAGE_TEXT)),
  attachments: z.array(AttachmentInputSchema).max(MAX_ATTACHMENTS).optional(),
  /** Attachments that are stored already. */
  attachmentIds: z.array(IdSchema).max(MAX_ATTACHMENTS).optional(),
}

interface Content {
  text: string
  attachments?: readonly unknown[] | undefined
  attachmentIds?: readonly string[] | undefined
}

/**
 * Each list is capped alone by its schema, so two full ones would pass there; only their sum is
 * tested here. Text of mere spaces needs at least one attachment.
 */
export function hasContent({ text, attachments = [], attachmentIds = [] }: Content): boolean {
  const count = attachments.length + attachmentIds.length
  return count <= MAX_ATTACHMENTS && (count > 0 || text.trim() !== '')
}

export const NO_CONTENT = 'Empty message or too many attachments'
