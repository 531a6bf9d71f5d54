import * as z from 'zod'

import type { MethodTable } from '../../rpc/tables.ts'

export const methods = {
  'host.setLoginItem': { params: z.strictObject({ openAtLogin: z.boolean() }), result: z.null() },
} as const satisfies MethodTable
