/*
 * Answers with the receipt service's receipt for a run, under the caller's signal.
 */
import { services as receiptsOf } from '../../services/receipts/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'runs.receipt': ({ runId }, { signal }) => receiptsOf(brain).get(runId, signal),
}))
