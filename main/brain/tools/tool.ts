import * as z from 'zod'

import type { ToolDefinition, ToolPolicy } from '#contract/tools/definition.ts'
import type { ToolResult } from '#platform/agent/extension.ts'

import type { Brain } from '../brain.ts'
import type { RunContext, RunRequest } from '../engine/runContext.ts'
import type { Leave, Wants } from './wants.ts'

export interface ToolCall {
  readonly id: string
  /** Aborts with the run. */
  readonly signal: AbortSignal
  /** Shows the person what the call puts out while it works. */
  readonly update: (text: string) => void
  /** What the call may touch: all that its tool's `policy` wanted for it. */
  readonly leave: Leave
}

export interface ToolOptions<Schema extends z.ZodType> extends ToolDefinition<Schema> {
  /** Decides whether a call may run; a tool without one needs no permission, and touches nothing that needs any. */
  readonly policy?: ToolPolicy & {
    /** Some calls of a tool may touch nothing that needs a permission. */
    isNeeded?(input: z.output<Schema>): boolean
    /** What a call would touch. Without this the category alone is decided about. */
    wants?(input: z.output<Schema>, brain: Brain, run: RunContext): Wants | Promise<Wants>
  }
  /** Calls may run beside each other; those of all other tools wait for their turn. */
  readonly parallel?: true
  /** Only these runs are offered it; all are when absent. */
  readonly suits?: (request: RunRequest) => boolean
  /** Unknown to the model until its group is loaded. */
  readonly exposure?: 'deferred'
  /** Mends what models get wrong in the arguments, before anybody checks or judges them, as `parseJsonTextArguments` does. */
  readonly prepare?: (input: unknown) => unknown
}

/** Does one call. A text is the whole result; what it throws is the model's to read. */
type Work<Input> = (input: Input, call: ToolCall) => Promise<string | ToolResult>

export interface Tool extends ToolOptions<z.ZodType> {
  /** Makes the tool runnable for one run. */
  readonly bind: (brain: Brain, run: RunContext) => (input: unknown, call: ToolCall) => Promise<ToolResult>
}

/** Tools by the names that models call them by, as a folder's `index.ts` exports them under the name `tools`. */
export type Tools = Readonly<Record<string, Tool>>

/** `create` is called once for each run that offers the tool, so it does nothing costly before a call. */
export function defineTool<Schema extends z.ZodType>(
  definition: ToolOptions<Schema>,
  create: (brain: Brain, run: RunContext) => Work<z.output<Schema>>,
): Tool {
  return {
    ...definition,
    bind(brain, run) {
      const work = create(brain, run)
      return async (input, call) => {
        const result = await work(definition.schema.parse(input), call)
        return typeof result === 'string' ? { content: [{ type: 'text', text: result }] } : result
      }
    },
  }
}

/** What is wrong with the arguments of a call, in words for the model. */
export function argumentFault({ schema }: Pick<ToolDefinition, 'schema'>, input: unknown): string | undefined {
  const { error } = schema.safeParse(input)
  return error && `The arguments were not valid, so nothing ran: ${z.prettifyError(error)}`
}

const parameters = new WeakMap<z.ZodType, Readonly<Record<string, unknown>>>()

/** The JSON Schema of a tool's arguments, which models read; the same object each time. */
export function parametersOf({ schema }: Pick<ToolDefinition, 'schema'>): Readonly<Record<string, unknown>> {
  const known = parameters.get(schema)
  if (known) return known
  const { $schema: _, ...made } = z.toJSONSchema(schema, { io: 'input' })
  parameters.set(schema, made)
  return made
}
