import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { PageSchema } from '../common/page.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { ChatDependencyNoticeSchema, ChatNoticeSchema } from './notice.ts'

const page = PageSchema.extend({ conversationId: IdSchema })

export const ChatNoticeMethods = {
  /** Newest first. */
  'chat.notices': { params: page, result: z.array(ChatNoticeSchema).max(200) },
  'chat.dependencyNotices': { params: page, result: z.array(ChatDependencyNoticeSchema).max(200) },
} as const satisfies MethodTable

export const ChatNoticeEvents = {
  /** Sent again, whole and with the same id, each time a notice changes. */
  'chat.notice': ChatNoticeSchema,
  'chat.dependencyNotice': ChatDependencyNoticeSchema,
} as const satisfies EventTable
