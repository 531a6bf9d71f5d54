import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

export const FileMethods = {
  /** Opens a file of the Bot as the system does. */
  'files.open': { params: z.strictObject({ botId: IdSchema, path: nameSchema }), result: ok },
} as const satisfies MethodTable
