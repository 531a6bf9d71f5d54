import * as z from 'zod'

import { SecretNameSchema } from '#contract/secrets/secret.ts'

import { foundNothing } from '../../services/commands/foundNothing.ts'
import { services as commandsOf } from '../../services/commands/index.ts'
import { services as secretsOf } from '../../services/secrets/index.ts'
import { commands as words } from '../../words/commands.ts'
import { pathText } from '../pathText.ts'
import { defineTool } from '../tool.ts'

export const MAX_COMMAND = 100_000
export const secretNames = z.array(SecretNameSchema).max(64).optional().describe('Names of the secrets that it needs as environment variables')
const DEFAULT_SECONDS = 120
const MAX_SECONDS = 3_600

export const tools = {
  run_command: defineTool({
    group: 'terminal',
    description: `Run a command line in bash and wait for its end, ${DEFAULT_SECONDS} seconds at most unless timeout says otherwise. It starts in the main working folder unless cwd names another, can change only the working folders, and finds its input empty. Each call begins with a new shell. For servers and whatever else is to go on, use background_command.`,
    schema: z.strictObject({
      command: z.string().trim().min(1).max(MAX_COMMAND),
      cwd: pathText.optional(),
      outside_sandbox: z.boolean().optional().describe('Ask the person to run it without the sandbox, after that has stopped this same command'),
      secrets: secretNames,
      timeout: z.number().positive().max(MAX_SECONDS).optional().describe('Seconds'),
    }),
    policy: {
      category: 'run_command',
      operation: 'run',
      wants({ command: line, cwd, outside_sandbox: isOutside, secrets = [] }, brain, { request: { bot, topicId: conversationId } }) {
        const { blocked, background } = commandsOf(brain)
        const outside = isOutside ? { wasStopped: blocked.has({ conversationId }, line) } : undefined
        return { command: { line, cwd, outside, servedPorts: background.portsOf({ botId: bot.id, conversationId }) }, secrets: secretsOf(brain).wanted(bot.id, secrets) }
      },
    },
    attributes: { readOnly: false },
    parallel: true,
  }, (brain, run) => async ({ command: line, timeout = DEFAULT_SECONDS }, call) => {
    const commands = commandsOf(brain)
    const command = await commands.start({ line }, run, call)
    command.output.onShown(call.update)
    if ((await commands.foreground.wait(command, timeout * 1000, call.signal)) === 'background') {
      const job = commands.background.adopt(command, { isPromoted: true })
      return `${words.promoted}\n${await commands.background.report(job, 0, call.signal)}`
    }
    const end = await command.ended
    const { output, omitted } = command.output.take()
    const mayRunOutside = command.isConfined && !end.stopped && end.exitCode !== 0 && commands.blocked.judge(command.origin, line, output)
    const stopped = command.stopReason === 'time_limit' ? words.timedOut(timeout * 1000) : words.stopped
    const text = [
      output.trimEnd(),
      omitted > 0 && words.omitted(command.output.log.path),
      end.stopped ? stopped : words.ended(end),
      mayRunOutside && words.blocked,
    ].filter(Boolean).join('\n')
    const hasFailed = end.exitCode !== 0 && !foundNothing(line, end.exitCode)
    return { content: [{ type: 'text', text }], isError: end.stopped, details: { exitCode: end.exitCode, hasFailed } }
  }),
}
