import * as z from 'zod'

import { ChatRouteFields } from '../chat/route.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable } from '../rpc/tables.ts'
import { toolCallDescription, ToolStatusSchema } from './toolCall.ts'

export const ToolCallEvents = {
  /** A tool call of a running reply as it starts, puts out text and ends. */
  'chat.tool': z.strictObject({
    ...ChatRouteFields,
    runId: IdSchema,
    messageId: IdSchema,
    ...toolCallDescription,
    phase: z.enum(['start', 'output', 'end']),
    /** The next piece of the output. */
    output: z.string().optional(),
    exitCode: z.int().optional(),
    durationMs: countSchema.optional(),
    status: ToolStatusSchema.optional(),
    /** The name of the Bot whose writing to the same folder this call waits for. */
    waitingFor: z.string().check(maxLength(200)).optional(),
  }),
} as const satisfies EventTable
