import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { MemorySchema, scopeFields } from './memory.ts'
import { MemoryProposalSchema } from './proposal.ts'

export const MemoryMethods = {
  /** What a Bot remembers, with what all Bots remember of the person. */
  'memory.list': {
    params: z.strictObject({
      ...scopeFields,
      botId: IdSchema,
      before: IdSchema.optional(),
      limit: z.int().min(1).max(100).optional(),
      state: z.enum(['active', 'archived', 'all']).optional(),
    }),
    result: z.array(MemorySchema).max(100),
  },
  /** The person's answer to a proposal; the memory is what came of it. */
  'memory.resolve': {
    params: z.strictObject({ proposalId: IdSchema, accept: z.boolean() }),
    result: z.strictObject({ proposal: MemoryProposalSchema, memory: MemorySchema.nullable() }),
  },
} as const satisfies MethodTable
