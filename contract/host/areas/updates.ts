import * as z from 'zod'

import { ProxyAddressSchema } from '../../app/network.ts'
import type { MethodTable } from '../../rpc/tables.ts'

export const methods = {
  /** Null or none: as the system says. */
  'host.updates.proxy': { params: z.strictObject({ url: ProxyAddressSchema.nullable().optional() }), result: z.null() },
} as const satisfies MethodTable
