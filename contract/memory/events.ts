import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import type { EventTable } from '../rpc/tables.ts'
import { scopeFields } from './memory.ts'

export const MemoryEvents = {
  /** A run that tidied the memories up has ended. */
  'memory.dream.finished': z.strictObject({ id: IdSchema }),
  /** What is told of the Bot's memory as a whole. */
  'memory.status.changed': z.strictObject({ botId: IdSchema }),
  'memory.sortProgress': z.strictObject({ processed: countSchema, total: countSchema, moves: countSchema }),
  'memory.changed': z.strictObject({
    ...scopeFields,
    botId: IdSchema,
    reason: z.enum(['added', 'updated', 'removed', 'cleared', 'proposed', 'resolved']),
    memoryId: IdSchema.optional(),
    proposalId: IdSchema.optional(),
    needsOrganization: z.boolean().optional(),
  }),
} as const satisfies EventTable
