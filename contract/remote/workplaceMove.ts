import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

export const WorkplaceMoveMethods = {
  /** The person's answer to a Bot that wants to work on another computer. */
  'remote.workplaceMove.resolve': { params: z.strictObject({ noticeId: IdSchema, accept: z.boolean() }), result: ok },
} as const satisfies MethodTable
