import * as z from 'zod'

import { noParams } from '../../common/entries.ts'
import {
  BackgroundStateSchema,
  KeepAwakeLeaseSchema,
  KeepAwakeRequestSchema,
  KeepAwakeStatusSchema,
  PowerSupplySchema,
} from '../../routines/power.ts'
import { TrayUpdateSchema } from '../../routines/tray.ts'
import type { MethodTable } from '../../rpc/tables.ts'

/** What decides whether the computer stays awake, and what the person sees of the work in the background. */
export const methods = {
  'host.keepAwake': { params: KeepAwakeRequestSchema, result: KeepAwakeLeaseSchema },
  'host.remote.keepAwake': { params: z.strictObject({ enabled: z.boolean() }), result: KeepAwakeStatusSchema },
  'host.backgroundState': { params: noParams, result: BackgroundStateSchema },
  'tray.update': { params: TrayUpdateSchema, result: z.null() },
  /** Null when the system cannot tell how long nobody has used the computer. */
  'host.memoryDreamActivity': {
    params: noParams,
    result: z.strictObject({ idleSeconds: z.number().nonnegative(), supply: PowerSupplySchema }).nullable(),
  },
} as const satisfies MethodTable
