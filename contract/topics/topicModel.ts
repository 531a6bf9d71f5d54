import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { ModelOverrideSchema } from '../providers/modelReference.ts'
import type { MethodTable } from '../rpc/tables.ts'

export const TopicModelMethods = {
  /** Lets a topic run on another model than its Bot; null takes that back. */
  'chat.topicModel.set': {
    params: z.strictObject({ conversationId: IdSchema, override: ModelOverrideSchema.nullable() }),
    result: ok,
  },
} as const satisfies MethodTable
