/*
 * Starts commands that outlive the call, and stops them by id. A start goes through the commands
 * service, is adopted as a background job of the Bot, and is then reported on with `FIRST_MS` as
 * the time to wait. A stop finds the job, ends it and gives back the output that is left.
 */
import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'

import { services as commandsOf } from '../../services/commands/index.ts'
import { services as secretsOf } from '../../services/secrets/index.ts'
import { commands as words } from '../../words/commands.ts'
import { pathText } from '../pathText.ts'
import { MAX_COMMAND, secretNames } from '../run_command/index.ts'
import { defineTool } from '../tool.ts'

/** Most of what fails does so at once, and most servers are up by then. */
const FIRST_MS = 2_000

export const tools = {
  background_command: defineTool({
    group: 'terminal',
    description: 'Start a command line in bash that goes on after this call, such as a server or a long build, or stop one by its id. You are told when it ends; until then you can read its log, and write to it with write_stdin. Servers must listen on localhost.',
    schema: z.strictObject({
      command: z.string().trim().min(1).max(MAX_COMMAND).optional(),
      cwd: pathText.optional(),
      secrets: secretNames,
      stop: IdSchema.optional().describe('The id of a command to stop'),
    }).refine(({ command, stop }) => (command === undefined) !== (stop === undefined), 'Give either command or stop'),
    policy: {
      category: 'run_command',
      operation: 'run',
      // Only a start has a command line to ask permission for; a stop asks for none.
      isNeeded: ({ command }) => command !== undefined,
      wants: ({ command = '', cwd, secrets = [] }, brain, { request: { bot } }) => ({ command: { line: command, cwd, isBackground: true }, secrets: secretsOf(brain).wanted(bot.id, secrets) }),
    },
    attributes: { readOnly: false },
  }, (brain, run) => async ({ command: line, stop }, call) => {
    const commands = commandsOf(brain)
    const { bot, topicId } = run.request
    // The schema lets through exactly one of the two, as both or neither make its comparison
    // false. Past this branch there is a command, and `line ?? ''` is there for the types.
    if (stop !== undefined) {
      // Looked up by Bot and conversation as well, so an id from another conversation counts as
      // unknown.
      const job = commands.background.find(stop, { botId: bot.id, conversationId: topicId })
      if (!job) throw new Error(words.unknown)
      await commands.background.stop(bot.id, stop, 'bot')
      // Taken after the stop, so that the last words of the command are in it. If there are none,
      // the empty text is filtered out and no blank line comes first.
      return [job.command.output.take().output.trimEnd(), words.stopped].filter(Boolean).join('\n')
    }
    // Both refusals come before the start, so that no process is running when there is no place
    // for it.
    if (commands.leftovers.pause.paused) throw new Error(words.paused)
    if (!commands.background.hasRoom(bot.id)) throw new Error(words.noRoom)
    const command = await commands.start({ line: line ?? '', hasInput: true }, run, call)
    command.output.onShown(call.update)
    const job = commands.background.adopt(command)
    return commands.background.report(job, FIRST_MS, call.signal, { serves: true })
  }),
}
