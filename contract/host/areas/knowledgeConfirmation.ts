import * as z from 'zod'

import type { MethodTable } from '../../rpc/tables.ts'

/** Asked by the owner, and answered by the brain. */
export const methods = {
  'host.knowledge.confirmOpen': { params: z.strictObject({ requestId: z.uuid() }), result: z.null() },
} as const satisfies MethodTable
