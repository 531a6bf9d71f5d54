/*
 * Lists the calls with which a client reads held-back drafts and settles them, and the event that
 * reports a new status. Parameters and results are checked against the schemas of the draft
 * itself, so a change of its limits or statuses applies here too.
 */
import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { BotPageSchema } from '../common/page.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { DraftContentSchema, DraftStatusSchema, DraftViewSchema } from './draft.ts'

const draft = z.strictObject({ approvalId: IdSchema, conversationId: IdSchema })

/**
 * For a discard the refinement wants content to be absent, so even an empty text is refused, while
 * a remember flag set to false passes. With "send" all three are free.
 */
export const DraftMethods = {
  'drafts.status': { params: draft, result: z.strictObject({ status: DraftStatusSchema }) },
  'drafts.get': {
    params: draft,
    result: DraftViewSchema.extend({
      content: DraftContentSchema,
      calendarName: z.string().check(maxLength(512)).optional(),
      calendarTimeZone: z.string().min(1).check(maxLength(200)).optional(),
    }),
  },
  'drafts.list': { params: BotPageSchema, result: z.array(DraftViewSchema) },
  'drafts.resolve': {
    params: z
      .strictObject({
        approvalId: IdSchema,
        action: z.enum(['send', 'discard']),
        /** As the person edited it. */
        content: DraftContentSchema.optional(),
        rememberTarget: z.boolean().optional(),
        rememberTool: z.boolean().optional(),
      })
      .refine(({ action, content, rememberTarget, rememberTool }) => action === 'send' || (content === undefined && !rememberTarget && !rememberTool)),
    result: ok.extend({ status: DraftStatusSchema }),
  },
} as const satisfies MethodTable

/**
 * Carries just the ids and the status; the draft's text has to be fetched with drafts.get.
 */
export const DraftEvents = {
  'drafts.changed': draft.extend({ status: DraftStatusSchema }),
} as const satisfies EventTable
