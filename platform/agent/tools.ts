import * as z from 'zod'

import type { ToolCallPart, ToolMessage } from '../models/message.ts'
import type { AgentTool, ExtensionHost, ToolCallEvent, ToolResult } from './extension.ts'

/** Runs the calls of one reply and gives their results in the order of the calls; parallel ones run beside each other. */
export async function* runTools(calls: readonly ToolCallPart[], extensions: ExtensionHost, signal: AbortSignal): AsyncGenerator<ToolMessage> {
  let next = 0
  while (next < calls.length) {
    const first = next++
    while (next < calls.length && isParallel(calls[first], extensions) && isParallel(calls[next], extensions)) next++
    const results = await Promise.all(calls.slice(first, next).map((call) => runTool(call, extensions, signal)))
    yield* results
  }
}

const isParallel = (call: ToolCallPart | undefined, extensions: ExtensionHost): boolean =>
  call !== undefined && extensions.tool(call.name)?.mode === 'parallel'

async function runTool(call: ToolCallPart, extensions: ExtensionHost, signal: AbortSignal): Promise<ToolMessage> {
  const event: ToolCallEvent = { id: call.id, name: call.name, input: call.input, signal }
  const result = await execute(call, event, extensions).catch((error: unknown) => failed(error instanceof Error ? error.message : String(error)))
  return { role: 'tool', callId: call.id, name: call.name, content: result.content, isError: result.isError ?? false }
}

async function execute(call: ToolCallPart, event: ToolCallEvent, extensions: ExtensionHost): Promise<ToolResult> {
  const tool = extensions.tool(call.name)
  if (!tool) return failed(`There is no tool named ${call.name}.`)
  if (event.signal.aborted) return failed('Stopped before it began.')
  const input = tool.prepare && !call.inputError ? tool.prepare(call.input) : call.input
  const checked = { ...event, input }
  // Whoever decides about calls also words the refusal of arguments that could not be read, so it is asked first.
  for await (const { reason } of extensions.ask('tool_call', checked)) return failed(reason)
  const fault = call.inputError ?? faultOf(tool, input)
  if (fault) return failed(`The arguments were not valid, so nothing ran: ${fault}`)

  await extensions.tell('tool_execution_start', checked)
  let updates = Promise.resolve()
  const update = (text: string): void => {
    updates = updates.then(() => extensions.tell('tool_execution_update', { ...checked, text }))
    updates.catch(() => {})
  }
  let result = await tool.execute({ id: call.id, input }, event.signal, update)
    .catch((error: unknown) => failed(error instanceof Error ? error.message : String(error)))
  await updates
  for await (const answer of extensions.ask('tool_result', { ...checked, result })) result = answer
  await extensions.tell('tool_execution_end', { ...checked, result })
  return result
}

const failed = (text: string): ToolResult => ({ content: [{ type: 'text', text }], isError: true })

const checkers = new WeakMap<AgentTool['parameters'], z.ZodType>()

function faultOf({ parameters }: AgentTool, input: unknown): string | undefined {
  let checker = checkers.get(parameters)
  if (!checker) {
    checker = z.fromJSONSchema(parameters)
    checkers.set(parameters, checker)
  }
  const { error } = checker.safeParse(input)
  return error && z.prettifyError(error)
}
