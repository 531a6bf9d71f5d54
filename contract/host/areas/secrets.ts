import * as z from 'zod'

import { noParams } from '../../common/entries.ts'
import { SafeSecretSchema } from '../../providers/values.ts'
import type { MethodTable } from '../../rpc/tables.ts'

const bytes = z.instanceof(Uint8Array)

/** The system's secret store. */
export const methods = {
  'host.secrets.isAvailable': { params: noParams, result: z.boolean() },
  'host.secrets.encrypt': { params: z.strictObject({ plain: SafeSecretSchema }), result: bytes },
  'host.secrets.decrypt': { params: z.strictObject({ cipher: bytes }), result: z.string() },
} as const satisfies MethodTable
