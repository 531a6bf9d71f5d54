/*
 * Settles for each call whether it gets a permit. Arguments that could not be read are noted when
 * the assistant's message ends, and looked up by call id when the call comes. A call then ends
 * either in a refusal that the model can read or in an entry in `run.permits`.
 */
import { type Decision, formOf, type WantedCall } from '../../engine/authorization.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { logFault } from '../../../log/fault.ts'
import { argumentFault } from '../../tools/tool.ts'
import { noLeave } from '../../tools/wants.ts'
import { calls as words } from '../../words/calls.ts'
import { defineExtension } from '../extension.ts'

const MAX_PARSE_ERROR = 200

const refused = (reason: string): Decision => ({ allow: false, reason })

/** Permits each call that may run, after all other extensions had the chance to block it. */
export const extensions = defineExtension((api, brain, run) => {
  /** By the id of a call, why its arguments could not be read. */
  const unread = new Map<string, string>()

  // The arguments are checked first, as `isNeeded` works on their parsed form. Errors thrown by
  // `authorize` become refusals, so a failure there never permits a call.
  const decide = async (call: WantedCall): Promise<Decision> => {
    const fault = argumentFault(call.tool, call.input)
    if (fault !== undefined) return refused(fault)
    const { policy, schema } = call.tool
    // Only an explicit false skips the question: a policy without `isNeeded` gives undefined here
    // and goes on to `authorize`.
    if (!policy || policy.isNeeded?.(schema.parse(call.input)) === false) return { allow: true, leave: noLeave }
    try {
      const decision = await runsOf(brain).authorize(call, run)
      // The run may have been stopped while the decision was awaited; a late yes no longer counts.
      return call.signal.aborted ? refused(words.stopped) : decision
    } catch (error) {
      // An error that comes with a stop is not logged as a fault.
      if (call.signal.aborted) return refused(words.stopped)
      logFault(brain, { module: 'run', event: 'tool_authorization_failed', runId: run.id, tool: call.name }, error)
      return refused(error instanceof Error && error.name === 'TimeoutError' ? words.tooSlow : words.refused)
    }
  }

  api.on('message_end', ({ message }) => {
    if (message.role !== 'assistant') return
    for (const part of message.content) {
      // Only the first line of the error is kept, and at most 200 characters of it.
      if (part.type === 'toolCall' && part.inputError) unread.set(part.id, part.inputError.split('\n', 1).join('').slice(0, MAX_PARSE_ERROR))
    }
  })
  api.on('tool_call', async ({ call: { id, name, input }, run: { signal }, refusal: earlier }) => {
    const tool = run.tools[name]
    // Neither an unknown tool nor a call that is already refused gets a permit.
    if (!tool || earlier !== undefined) return undefined
    const parseError = unread.get(id)
    unread.delete(id)
    const decision = parseError === undefined ? await decide({ id, name, tool, input, signal }) : refused(words.unreadable(parseError))
    if (!decision.allow) return { refusal: brain.store.redact(decision.reason ?? words.refused) }
    run.permits.set(id, { form: formOf(name, input), leave: decision.leave })
    return undefined
  })
}, { isLast: true })
