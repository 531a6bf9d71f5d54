import * as z from 'zod'

/** Where a run works: on this computer, on a paired one, or in an editor's session. */
export const ExecutionLocationTargetSchema = z
  .string()
  .regex(/^(?:local|(?:runner|acp):[A-Za-z0-9._-]{1,128})$/)
export type ExecutionLocationTarget = z.infer<typeof ExecutionLocationTargetSchema>

/** A paired computer. */
export const RunnerLocationSchema = z.string().regex(/^runner:[0-9a-f]{64}$/)
