import * as z from 'zod'

import { countSchema } from '../common/id.ts'

export const ToolTimingPhaseSchema = z.enum(['policy', 'approvalWait', 'queue', 'exec', 'post'])
export type ToolTimingPhase = z.infer<typeof ToolTimingPhaseSchema>

/** How long one tool call took, and with what. */
export const ToolTimingSchema = z.strictObject({
  durationMs: countSchema,
  phases: z.record(ToolTimingPhaseSchema, countSchema),
  cache: z.enum(['hit', 'miss']).optional(),
  /** Whether a web search had to go elsewhere, and why. */
  providerFallback: z.enum(['none', 'duckduckgo_unavailable', 'duckduckgo_blocked']).optional(),
})
export type ToolTiming = z.infer<typeof ToolTimingSchema>
