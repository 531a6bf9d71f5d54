import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { ImportPreviewSchema, PREVIEW_MS } from '../plugins/methods.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { BringOverResultSchema, DiscoveredItemKeySchema, DiscoveryResultSchema } from './item.ts'

const BRING_OVER_MS = 600_000

const one = z.strictObject({ key: DiscoveredItemKeySchema })

export const DiscoveryMethods = {
  /** Reads nothing without the person's consent. */
  'connections.discover': { params: noParams, result: DiscoveryResultSchema },
  'connections.discoverConsent': { params: z.strictObject({ allow: z.boolean() }), result: z.strictObject({ consent: z.boolean() }) },
  'connections.bringOver': {
    params: z.strictObject({
      keys: z.array(DiscoveredItemKeySchema).min(1).max(100).refine((keys) => new Set(keys).size === keys.length, 'Duplicate keys'),
      /** Chosen before the call, so that it can be stopped at any time. */
      batchId: IdSchema.optional(),
    }),
    result: z.strictObject({ results: z.array(BringOverResultSchema).max(100) }),
    timeoutMs: BRING_OVER_MS,
  },
  /** Answers once nothing is written any more. */
  'connections.cancelBringOver': { params: z.strictObject({ batchId: IdSchema }), result: ok, timeoutMs: BRING_OVER_MS },
  /** Makes a plugin that was found a selection to preview. */
  'connections.adoptBringOver': { params: one, result: z.strictObject({ selectionId: IdSchema }) },
  'connections.previewSetup': { params: one, result: ImportPreviewSchema, timeoutMs: PREVIEW_MS },
} as const satisfies MethodTable
