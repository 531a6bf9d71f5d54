import { cutText } from '#contract/common/text.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { calls as words } from '../../words/calls.ts'
import { services as commandsOf } from './index.ts'

export type CommandResult = { readonly output: string } & (
  | { readonly status: 'ended'; readonly exitCode: number | null; readonly durationMs: number }
  | { readonly status: 'timeout' | 'stopped'; readonly durationMs: number }
  /** It did not run, which the output explains. */
  | { readonly status: 'blocked' }
)

/** Runs a command of the person's in a Bot's run, as if the Bot had called for it: the same permissions and sandbox hold. */
export async function runForBot(brain: Brain, run: RunContext, order: { line: string; id: string; timeoutMs: number }): Promise<CommandResult> {
  try {
    return await start(brain, run, order)
  } catch (error) {
    run.signal.throwIfAborted()
    // The Bot has done its work by now, which doesn't fail with what comes after it.
    logFault(brain, { module: 'commands', event: 'command_for_bot_failed', runId: run.id }, error)
    return { status: 'blocked', output: words.notStarted }
  }
}

async function start(brain: Brain, run: RunContext, { line, id, timeoutMs }: { line: string; id: string; timeoutMs: number }): Promise<CommandResult> {
  const tool = brain.tools['run_command']
  if (!tool) return { status: 'blocked', output: words.refused }
  const { signal } = run
  const decision = await runs(brain).authorize({ id, name: 'run_command', tool, input: { command: line }, signal }, run)
  if (!decision.allow) return { status: 'blocked', output: brain.store.redact(decision.reason ?? words.refused) }
  const { leave } = decision
  const command = await commandsOf(brain).start({ line }, run, { id, leave, signal, update: () => {} })
  const onAbort = (): void => void command.stop('user')
  signal.addEventListener('abort', onAbort, { once: true })
  const timer = setTimeout(() => void command.stop('time_limit'), timeoutMs)
  try {
    const { exitCode, durationMs, stopped } = await command.ended
    const output = command.output.take().output.trimEnd()
    if (!stopped) return { status: 'ended', output, exitCode, durationMs }
    return { status: command.stopReason === 'time_limit' ? 'timeout' : 'stopped', output, durationMs }
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', onAbort)
  }
}

/** The end of an output, from the beginning of a line on where it has several. */
export function tailOf(output: string, length: number): string {
  if (output.length <= length) return output
  const tail = output.slice(-length)
  return cutText(tail.slice(tail.indexOf('\n') + 1), length)
}
