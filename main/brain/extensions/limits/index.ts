import { type ToolMessage, textOf } from '#platform/models/message.ts'

import { AgentError } from '../../engine/agentError.ts'
import { services as executionOf } from '../../services/execution/index.ts'
import { calls as words } from '../../words/calls.ts'
import { defineExtension } from '../extension.ts'

/** After so many calls without a single success the model won't find its way any more. */
const MAX_FAILURES = 20
/** The same call with the same outcome is first remarked upon, then ends the run. */
const REMARKED_REPETITION = 4
const MAX_REPETITION = 10

/** Ends a run whose model goes round in circles. */
export const extensions = defineExtension((api, brain, context) => {
  const inputs = new Map<string, string>()
  let failures = 0
  let last = ''
  let repetition = 0

  const count = (message: ToolMessage): void => {
    const { callId, name, content, isError } = message
    failures = isError ? failures + 1 : 0
    const step = JSON.stringify([name, inputs.get(callId), textOf(message)])
    inputs.delete(callId)
    // Two pictures are hardly ever the same.
    const isRepeated = step === last && content.every(({ type }) => type === 'text')
    repetition = isRepeated ? repetition + 1 : 1
    last = step
  }

  api.on('message_end', ({ run, message }) => {
    if (message.role === 'assistant') {
      for (const part of message.content) if (part.type === 'toolCall') inputs.set(part.id, JSON.stringify(part.input))
      return undefined
    }
    count(message)
    if (repetition >= MAX_REPETITION) {
      const { budgets } = executionOf(brain)
      budgets.change(budgets.open(context), () => ({ exhaustedReason: 'repeated_operation' }))
      run.abort(new AgentError('repeated_operation'))
    } else if (failures >= MAX_FAILURES) {
      run.abort(new AgentError('repeated_tool_failure'))
    }
    if (repetition < REMARKED_REPETITION) return undefined
    const text = words.repeated(repetition)
    return { message: { ...message, content: [...message.content, { type: 'text', text }] } }
  })
})
