import * as z from 'zod'

import { untilAborted } from '../base/wait.ts'
import type { ToolCallPart, ToolMessage } from '../models/message.ts'
import type { ActiveRun, AgentTool, ExtensionHost, ToolCall, ToolResult } from './extension.ts'

/** A reply may hold thousands of calls, and each can be a program. */
const MAX_PARALLEL = 16

/** Runs the calls of one reply and gives their results in the order of the calls; parallel ones run beside each other. */
export async function* runTools(calls: readonly ToolCallPart[], extensions: ExtensionHost, run: ActiveRun): AsyncGenerator<ToolMessage> {
  let next = 0
  while (next < calls.length) {
    const first = next++
    const end = Math.min(first + MAX_PARALLEL, calls.length)
    while (next < end && isParallel(calls[first], extensions) && isParallel(calls[next], extensions)) next++
    const results = await Promise.all(calls.slice(first, next).map((part) => runTool(part, extensions, run)))
    yield* results
  }
}

const isParallel = (part: ToolCallPart | undefined, extensions: ExtensionHost): boolean =>
  part !== undefined && extensions.tool(part.name)?.mode === 'parallel'

async function runTool(part: ToolCallPart, extensions: ExtensionHost, run: ActiveRun): Promise<ToolMessage> {
  const { content, isError = false } = await answerCall(part, extensions, run).catch(failure)
  return { role: 'tool', callId: part.id, name: part.name, content, isError }
}

async function answerCall({ id, name, input, inputError }: ToolCallPart, extensions: ExtensionHost, run: ActiveRun): Promise<ToolResult> {
  const tool = extensions.tool(name)
  if (!tool) return failed(`There is no tool named ${name}.`)
  if (run.signal.aborted) return failed('Stopped before it began.')
  const call = { id, name, input: tool.prepare && !inputError ? tool.prepare(input) : input }
  // Whoever decides about calls also words the refusal of arguments that could not be read, so it is asked first.
  const decision = await untilAborted(extensions.emit('tool_call', { call, run }), run.signal)
  const refusal = decision.refusal ?? faultOf(tool, call.input, inputError)
  if (refusal !== undefined) {
    await extensions.emit('tool_refused', { call, run, refusal })
    return failed(refusal)
  }

  await extensions.emit('tool_execution_start', { call, run })
  const startedAt = performance.now()
  const outcome = await execute(tool, call, extensions, run).catch(failure)
  const durationMs = performance.now() - startedAt
  const { result } = await extensions.emit('tool_result', { call, run, result: outcome }).catch((error: unknown) => {
    // Without this, the model would take the call for one that did nothing, and make it again.
    run.abort(error)
    return { result: failed('The call ran, but its result is lost.') }
  })
  await extensions.emit('tool_execution_end', { call, run, result, durationMs }).catch((error: unknown) => run.abort(error))
  return result
}

/** A stopped run waits for no tool that goes on regardless; what such a tool still says is left unheard. */
async function execute(tool: AgentTool, call: ToolCall, extensions: ExtensionHost, run: ActiveRun): Promise<ToolResult> {
  run.signal.throwIfAborted()
  let updates = Promise.resolve()
  let isOver = false
  const update = (text: string): void => {
    updates = updates.then(async () => {
      if (!isOver) await extensions.emit('tool_execution_update', { call, run, text })
    })
    updates.catch(() => {})
  }
  try {
    const result = await untilAborted(tool.execute(call, run, update), run.signal)
    await untilAborted(updates, run.signal)
    return result
  } catch (error) {
    if (!run.signal.aborted) throw error
    return failed('Stopped; whether it took effect is unknown.')
  } finally {
    isOver = true
  }
}

const failed = (text: string): ToolResult => ({ content: [{ type: 'text', text }], isError: true })
const failure = (error: unknown): ToolResult => failed(error instanceof Error ? error.message : String(error))

const checkers = new WeakMap<AgentTool['parameters'], z.ZodType>()

function faultOf({ parameters, faultOf: ownFaultOf }: AgentTool, input: unknown, inputError: string | undefined): string | undefined {
  if (ownFaultOf && inputError === undefined) return ownFaultOf(input)
  let checker = checkers.get(parameters)
  if (!checker) {
    checker = checkerOf(parameters)
    checkers.set(parameters, checker)
  }
  const { error } = checker.safeParse(input)
  const fault = inputError ?? (error && z.prettifyError(error))
  return fault && `The arguments were not valid, so nothing ran: ${fault}`
}

/** Other programs' tools may use more of JSON Schema than is known here; they check their arguments themselves. */
function checkerOf(parameters: AgentTool['parameters']): z.ZodType {
  try {
    return z.fromJSONSchema(parameters)
  } catch {
    return z.unknown()
  }
}
