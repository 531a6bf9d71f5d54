import * as z from 'zod'

import { maxLength } from '../../common/maxLength.ts'
import type { MethodTable } from '../../rpc/tables.ts'

export const methods = {
  /** Lets the person agree in a dialog of the system that a server's command may do all that they may. */
  'host.connectors.confirm': {
    params: z.strictObject({
      command: z.string().min(1).check(maxLength(4096)),
      args: z.array(z.string().check(maxLength(4096))).max(64),
      /** "unisolated" is for a system that has no sandbox. */
      mode: z.enum(['outside_sandbox', 'unisolated']),
      networkDomains: z.array(z.string().check(maxLength(260))).max(129),
    }),
    result: z.strictObject({ approved: z.boolean() }),
  },
} as const satisfies MethodTable
