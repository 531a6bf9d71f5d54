/*
 * Declares the call that returns the receipt of one run, found by its `runId` alone.
 */
import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { RunReceiptSchema } from './receipt.ts'

export const RunReceiptMethods = {
  'runs.receipt': { params: z.strictObject({ runId: IdSchema }), result: RunReceiptSchema },
} as const satisfies MethodTable
