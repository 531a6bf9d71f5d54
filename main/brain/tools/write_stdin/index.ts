/*
 * Passes text to a command that runs in the background and reports what it printed. The order
 * matters: the job is found, the text written, the input closed if asked, and only then the output
 * awaited. Permission is needed only for text that isn't blank.
 */
import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'

import { services as commandsOf } from '../../services/commands/index.ts'
import { commands as words } from '../../words/commands.ts'
import { defineTool } from '../tool.ts'

const MAX_TEXT = 65_536
const DEFAULT_SECONDS = 1
const MAX_SECONDS = 300

export const tools = {
  write_stdin: defineTool({
    group: 'terminal',
    description: 'Write to the input of a command in the background and read what it has printed since you last did. End a line with \\n. Without a text it only reads, up to wait seconds later or when the command has ended.',
    schema: z.strictObject({
      id: IdSchema,
      text: z.string().max(MAX_TEXT).default(''),
      eof: z.boolean().default(false).describe('Close the input afterwards'),
      wait: z.number().min(0).max(MAX_SECONDS).default(DEFAULT_SECONDS),
    }),
    policy: {
      category: 'run_command',
      operation: 'write',
      // What is written may be as good as a command: the other end can be a shell.
      isNeeded: ({ text }) => text.trim() !== '',
      // The text takes the place of a command line, so it is judged as one.
      wants: ({ text }) => ({ command: { line: text } }),
    },
    attributes: { readOnly: false },
  }, (brain, run) => async ({ id, text, eof, wait }, { signal }) => {
    const { background } = commandsOf(brain)
    const { bot, topicId } = run.request
    const job = background.find(id, { botId: bot.id, conversationId: topicId })
    if (!job) throw new Error(words.unknown)
    // Awaited, so that the input isn't closed before the write is through. Only an empty text is
    // skipped; a lone newline is written.
    if (text) await job.command.process.write(text)
    if (eof) job.command.process.closeInput()
    // The model gives seconds, the report takes milliseconds: the default 1 becomes 1000, the
    // maximum 300 becomes 300,000.
    return background.report(job, wait * 1000, signal)
  }),
}
