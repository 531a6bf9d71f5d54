import * as z from 'zod'

/** Whether a topic's Bot carries work out or only plans it. */
export const ExecutionModeSchema = z.enum(['execute', 'plan'])
export type ExecutionMode = z.infer<typeof ExecutionModeSchema>
