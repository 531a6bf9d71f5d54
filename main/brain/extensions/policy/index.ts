import { permitFor } from '../../engine/agentTools.ts'
import type { WantedCall } from '../../engine/authorization.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { argumentFault } from '../../tools/tool.ts'
import { calls as words } from '../../words/calls.ts'
import { defineExtension } from '../extension.ts'

const MAX_PARSE_ERROR = 200

/** Permits each call that may run, after all other extensions had the chance to block it. */
export const extensions = defineExtension((api, brain, run) => {
  /** By the id of a call, why its arguments could not be read. */
  const unread = new Map<string, string>()

  const decide = async (call: WantedCall): Promise<string | undefined> => {
    const fault = argumentFault(call.tool, call.input)
    if (fault || !call.tool.policy) return fault
    try {
      const decision = await runsOf(brain).authorize(call, run)
      if (call.signal.aborted) return words.stopped
      return decision.allow ? undefined : decision.reason ?? words.refused
    } catch (error) {
      if (call.signal.aborted) return words.stopped
      brain.logger.error({ module: 'run', event: 'tool_authorization_failed', runId: run.id, tool: call.name })
      return error instanceof Error && error.name === 'TimeoutError' ? words.tooSlow : words.refused
    }
  }

  api.on('message_end', ({ message }) => {
    if (message.role !== 'assistant') return
    for (const part of message.content) {
      if (part.type === 'toolCall' && part.inputError) unread.set(part.id, part.inputError.split('\n', 1).join('').slice(0, MAX_PARSE_ERROR))
    }
  })
  api.on('tool_call', async ({ call: { id, name, input }, run: { signal }, refusal: earlier }) => {
    const tool = run.tools[name]
    if (!tool || earlier !== undefined) return undefined
    const parseError = unread.get(id)
    unread.delete(id)
    const refusal = parseError === undefined ? await decide({ id, name, tool, input, signal }) : words.unreadable(parseError)
    if (refusal !== undefined) return { refusal: brain.store.redact(refusal) }
    run.permits.set(id, permitFor(name, input))
    return undefined
  })
}, { isLast: true })
