import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

export const ComputerHandoffMethods = {
  /** The person has taken the step that a Bot could not, or won't. */
  'computer.handoff.resolve': { params: z.strictObject({ id: IdSchema, action: z.enum(['continue', 'decline']) }), result: ok },
} as const satisfies MethodTable
