import * as z from 'zod'

import { EventEnvelopeSchema } from './events.ts'
import { resumeParamsSchema } from './rpc/frames.ts'
import { joinTables, type MethodTable } from './rpc/tables.ts'
import { capabilityMethods, coreMethods } from './tables.generated.ts'

/** All methods of the brain, gathered from their areas; every boundary checks against these. */
export const Methods = joinTables(coreMethods, capabilityMethods, {
  'events.resume': { params: resumeParamsSchema, result: z.array(EventEnvelopeSchema) },
}) satisfies MethodTable
export type Methods = typeof Methods
