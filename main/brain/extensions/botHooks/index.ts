/*
 * Runs the person's format command on files that a tool has just written, before the Bot sees the
 * tool's result. The policy of the tool names the files, one command handles them together, and
 * its outcome is audited and added to the result as a further text.
 */
import { access } from 'node:fs/promises'
import { resolve } from 'node:path'

import { shellWord } from '#platform/base/shellWord.ts'

import { runForBot, tailOf } from '../../services/commands/runForBot.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { hooks as words } from '../../words/hooks.ts'
import { defineExtension } from '../extension.ts'

const TIMEOUT_MS = 60_000
const MAX_REPORT = 1_000

/** Formats what the Bot writes, if the person wants that. */
export const extensions = defineExtension((api, brain, run) => {
  api.on('tool_result', async ({ call: { id, name, input }, result }) => {
    const { policy, schema } = run.tools[name] ?? {}
    if (result.isError || policy?.category !== 'write_file' || !policy.wants || !schema) return undefined
    // Read anew for each call, so a changed setting takes effect in the middle of a run.
    const { formatOnWrite, formatCommand } = brain.store.botHooks.get(run.request.bot.id)
    if (!formatOnWrite) return undefined
    const { writes = [] } = await policy.wants(schema.parse(input), brain, run)
    const { primary } = workplaceOf(brain, run.request)
    const paths = writes.map((path) => resolve(primary, path))
    // Paths that aren't there after the call are dropped, and if none is left no command runs.
    const exist = await Promise.all(paths.map((path) => access(path).then(() => true, () => false)))
    const files = paths.filter((_, index) => exist[index])
    if (files.length === 0) return undefined
    // The person's command stays unquoted so that it can carry its own arguments; each file is
    // quoted as one word after it.
    const formatted = await runForBot(brain, run, { line: [formatCommand, ...files.map(shellWord)].join(' '), id: `${id}:format`, timeoutMs: TIMEOUT_MS })
    const isDone = formatted.status === 'ended' && formatted.exitCode === 0
    brain.store.audit.append({
      botId: run.request.bot.id, runId: run.id, kind: 'hook.finished',
      detail: { conversationId: run.request.topicId, toolCallId: id, command: brain.store.redact(formatCommand), ...(formatted.status === 'ended' && { exitCode: formatted.exitCode }) },
    })
    const text = isDone ? words.formatted : words.notFormatted(tailOf(formatted.output, MAX_REPORT))
    // The original result is kept, so a failed format doesn't turn a successful write into an
    // error.
    return { result: { ...result, content: [...result.content, { type: 'text', text }] } }
  })
})
