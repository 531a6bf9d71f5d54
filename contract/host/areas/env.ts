import * as z from 'zod'

import { noParams } from '../../common/entries.ts'
import { nameSchema } from '../../common/id.ts'
import type { MethodTable } from '../../rpc/tables.ts'

/** The environment that the application was started with. Only the model providers' key variables can be seen. */
export const methods = {
  'host.env.detect': { params: noParams, result: z.array(nameSchema) },
  'host.env.read': { params: z.strictObject({ name: nameSchema }), result: z.string().nullable() },
} as const satisfies MethodTable
