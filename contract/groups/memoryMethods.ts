import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { MemoryCategorySchema, MemorySchema, MemoryTextSchema } from '../memory/memory.ts'
import { MemoryProposalSchema } from '../memory/proposal.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'

const group = z.strictObject({ groupId: IdSchema })

/** What the members of a group remember together. */
export const GroupResourceMethods = {
  'groups.memory.list': {
    params: group,
    result: z.strictObject({ memories: z.array(MemorySchema).max(100), proposals: z.array(MemoryProposalSchema).max(100) }),
  },
  'groups.memory.save': {
    params: group.extend({
      /** Absent for a new one. */
      id: IdSchema.optional(),
      /** As the caller saw it, so that no newer change is lost. */
      expectedUpdatedAt: datetime.optional(),
      text: MemoryTextSchema,
      category: MemoryCategorySchema.nullable(),
    }),
    result: MemorySchema,
  },
  'groups.memory.remove': { params: group.extend({ id: IdSchema, confirmed: z.literal(true) }), result: ok },
  'groups.memory.resolve': {
    params: group.extend({ proposalId: IdSchema, accept: z.boolean() }),
    result: z.strictObject({ proposal: MemoryProposalSchema, memory: MemorySchema.nullable() }),
  },
} as const satisfies MethodTable

export const GroupResourceEvents = {
  'groups.resources.changed': z.strictObject({
    groupId: IdSchema,
    kind: z.enum(['memory', 'skills']),
    /** There is so much of it that it should be put in order. */
    needsOrganization: z.boolean().optional(),
  }),
} as const satisfies EventTable
