import { permitFor } from '../../engine/agentTools.ts'
import type { WantedCall } from '../../engine/authorization.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { argumentFault } from '../../tools/tool.ts'
import { defineExtension } from '../extension.ts'

const REFUSED = 'Tool approval failed / 无法完成工具审批'
const STOPPED = 'Stopped / 已停止'
const TOO_SLOW =
  'The permission check took too long (the computer is busy), so nothing ran. Nothing was refused: try the same step again. / 权限检查超时（电脑太忙），这一步没有执行，也没有被拒绝，请再试一次。'

const MAX_PARSE_ERROR = 200

const unreadable = (error: string): string => [
  `工具参数不是合法的 JSON，没有执行（${error}）。字符串里的反斜杠要写成 \\\\、换行写成 \\n、双引号写成 \\"；内容很长时分几次写。`,
  `The tool arguments were not valid JSON, so nothing ran (${error}). In strings write a backslash as \\\\, a newline as \\n and a double quote as \\"; split very long content into several calls.`,
].join('/ ')

/** Permits each call that may run, after all other extensions had the chance to block it. */
export const extensions = defineExtension((api, brain, run) => {
  /** By the id of a call, why its arguments could not be read. */
  const unread = new Map<string, string>()

  const decide = async (call: WantedCall): Promise<string | undefined> => {
    const fault = argumentFault(call.tool, call.input)
    if (fault || !call.tool.policy) return fault
    try {
      const decision = await runsOf(brain).authorize(call, run)
      if (call.signal.aborted) return STOPPED
      return decision.allow ? undefined : decision.reason ?? REFUSED
    } catch (error) {
      if (call.signal.aborted) return STOPPED
      brain.logger.error({ module: 'run', event: 'tool_authorization_failed', runId: run.id, tool: call.name })
      return error instanceof Error && error.name === 'TimeoutError' ? TOO_SLOW : REFUSED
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
    const refusal = parseError === undefined ? await decide({ id, name, tool, input, signal }) : unreadable(parseError)
    if (refusal !== undefined) return { refusal: brain.store.redact(refusal) }
    run.permits.set(id, permitFor(name, input))
    return undefined
  })
}, { isLast: true })
