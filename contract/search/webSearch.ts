import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { WebUrlSchema } from '../common/url.ts'
import { SafeSecretSchema } from '../providers/values.ts'
import type { MethodTable } from '../rpc/tables.ts'

const baseUrl = WebUrlSchema

const status = {
  configured: z.boolean(),
  /** The person has agreed that searches go there. */
  disclosed: z.boolean(),
}

/** Where Bots search the web. */
export const SearchConfigSchema = z.discriminatedUnion('provider', [
  z.strictObject({ provider: z.enum(['keyless', 'bing', 'duckduckgo', 'brave', 'tavily']), ...status }),
  z.strictObject({ provider: z.literal('searxng'), baseUrl, ...status }),
])
export type SearchConfig = z.infer<typeof SearchConfigSchema>

export const SearchChoiceSchema = z.discriminatedUnion('provider', [
  z.strictObject({ provider: z.enum(['keyless', 'duckduckgo', 'bing']) }),
  /** Without a key the one that is stored stays. */
  z.strictObject({ provider: z.enum(['brave', 'tavily']), apiKey: SafeSecretSchema.optional() }),
  z.strictObject({ provider: z.literal('searxng'), baseUrl }),
])
export type SearchChoice = z.infer<typeof SearchChoiceSchema>

export const WebSearchMethods = {
  'search.getConfig': { params: noParams, result: SearchConfigSchema.nullable() },
  'search.setConfig': { params: SearchChoiceSchema, result: SearchConfigSchema },
  'search.disclose': {
    /** The address that the person saw when they agreed. */
    params: z.strictObject({ provider: z.enum(['brave', 'tavily', 'searxng', 'duckduckgo', 'bing']), expectedEndpoint: baseUrl.optional() }),
    result: ok,
  },
  'search.removeConfig': { params: noParams, result: ok },
} as const satisfies MethodTable
