/*
 * Carries out one round of checking: the commands run in order, and the first that doesn't end
 * with exit code 0 stops the round. One notice is told again and again under the same id, from
 * running to its outcome, and each command that came back with a result is also audited. Commands
 * that the Bot has just run itself are skipped. The caller gets a text only if the Bot may still
 * mend the failure, and otherwise undefined, for a pass as well as for a failure that ends here.
 */
import { randomUUID } from 'node:crypto'

import { cutText } from '#contract/common/text.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import type { Plan } from '../../services/autoCheck/autoChecks.ts'
import { type CommandResult, runForBot, tailOf } from '../../services/commands/runForBot.ts'
import { scopeOf } from '../../services/execution/plans.ts'
import { changedFolders } from '../../services/folderTurns/changedFolders.ts'
import { services as turnsOf } from '../../services/folderTurns/index.ts'
import { services as noticesOf } from '../../services/notices/index.ts'
import { checks as words } from '../../words/checks.ts'

const TIMEOUT_MS = 10 * 60_000
const MAX_TAIL = 8_000
/** Of a shell: the program isn't there, or can't be started. */
const NOT_STARTED = new Set([126, 127])

export interface OwnCall {
  readonly id: string
  /**
   * Undefined marks a call that can't stand for a check. It makes latestChecks discard everything
   * before it.
   */
  readonly line: string | undefined
}

type Notice = Extract<ChatNotice, { kind: 'auto_check' }>
type Failure = { readonly index: number; readonly result: CommandResult }

/** Runs the commands until one fails, while a notice tells how it goes. Gives what the Bot is to read when it is to mend something. */
export async function check(brain: Brain, run: RunContext, { commands, maxRounds }: Plan, { round, calls }: { round: number; calls: readonly OwnCall[] }): Promise<string | undefined> {
  const id = randomUUID()
  const reusable = latestChecks(commands, calls)
  const reusedChecks = commands.flatMap((command, index) => {
    const toolCallId = reusable.get(command)
    // A call whose id is longer than 300 characters isn't reused, so its command simply runs
    // again. A command listed twice can reuse the same call at both places.
    return toolCallId === undefined || toolCallId.length > 300 ? [] : [{ index, toolCallId }]
  })
  const begun: Notice = {
    ...scopeOf(run), id, runId: run.id, createdAt: new Date().toISOString(), kind: 'auto_check', status: 'running', commands: [...commands], round, maxRounds,
    ...(reusedChecks.length > 0 && { reusedChecks }),
  }
  // Each telling repeats the whole notice with the news laid over it, so fields from an earlier
  // telling have to be given again if they are to stay.
  const tell = (news: Partial<Notice>): void => noticesOf(brain).tell({ ...begun, ...news })
  const since = performance.now()
  tell({})
  run.begin({ phase: 'executing_tool', tool: 'run_command' })
  let failure: Failure | undefined
  try {
    for (const [index, line] of commands.entries()) {
      if (reusedChecks.some((reused) => reused.index === index)) continue
      const result = await inTurn(brain, run, line, () => runForBot(brain, run, { line, id: `${id}:${index}`, timeoutMs: TIMEOUT_MS }))
      // Recorded before the abort is looked at, so that a command that was cut short but gave a
      // result is still in the audit.
      record(brain, run, round, line, result)
      run.signal.throwIfAborted()
      if (result.status === 'ended' && result.exitCode === 0) continue
      failure = { index, result }
      break
    }
  } catch (error) {
    // Without this the notice would go on saying running. If the run was aborted, the reason for
    // that is thrown in place of whatever error followed from it.
    tell({ status: 'stopped' })
    run.signal.throwIfAborted()
    throw error
  }
  const durationMs = Math.round(performance.now() - since)
  if (!failure) {
    tell({ status: 'passed', durationMs })
    return undefined
  }
  const { index, result } = failure
  // Exit codes 126 and 127 mean that the command never got to judge the files, so such a failure
  // is neither sent back nor counted as reaching the limit.
  const isEnvironment = result.status === 'ended' && NOT_STARTED.has(result.exitCode ?? 0)
  const isMendable = !isEnvironment && (result.status === 'ended' || result.status === 'timeout')
  // With maxRounds 1, a failure in round 0 goes back to the Bot, and one in round 1 is marked
  // limitReached. With maxRounds 0 nothing is sent back.
  const followUp = isMendable && round < maxRounds
  const tail = tailOf(result.output, MAX_TAIL)
  tell({
    status: result.status === 'ended' ? 'failed' : result.status, failedIndex: index, durationMs,
    ...(result.status === 'ended' && { exitCode: result.exitCode }),
    ...(tail && { tail }),
    ...(isEnvironment && { failureKind: 'environment' }),
    ...(isMendable && (followUp ? { followUp } : { limitReached: true })),
  })
  // Two wordings are enough, because a follow-up exists only for a command that ended or timed
  // out.
  const how = result.status === 'ended' ? words.exited(result.exitCode) : words.timedOut
  return followUp ? words.failed(commands[index] ?? '', how, tail) : undefined
}

/** A check finds nothing out while another Bot changes the same folder, and may change files itself. */
async function inTurn<Result>(brain: Brain, run: RunContext, command: string, work: () => Promise<Result>): Promise<Result> {
  // If the folders can't be worked out, the turn is taken with an empty list and the command runs
  // all the same.
  const folders = await changedFolders(brain, run, { name: 'run_command', input: { command } }).catch(() => [])
  const end = await turnsOf(brain).take(run.request.bot.id, folders, run.signal, () => {})
  try {
    return await work()
  } finally {
    // The turn is given back even when the work throws, or others would go on waiting for these
    // folders.
    end()
  }
}

/** Checks that the Bot ran itself, successfully and after its last change, by their lines. */
function latestChecks(commands: readonly string[], calls: readonly OwnCall[]): ReadonlyMap<string, string> {
  // Finds the last call that isn't a successful check; only what follows it still holds. For the
  // checks lint and test, the calls edit, lint, test leave both reusable, while lint, edit, test
  // leave only test. If every call is a check, the index is -1 and all of them count.
  const last = calls.findLastIndex(({ line }) => line === undefined || !commands.includes(line))
  // When a line occurs twice, the later call wins, as a Map keeps the last value for a key.
  return new Map(calls.slice(last + 1).flatMap(({ id, line }) => (line === undefined ? [] : [[line, id]])))
}

function record({ store }: Brain, run: RunContext, round: number, line: string, result: CommandResult): void {
  const { botId, conversationId } = scopeOf(run)
  const hasPassed = result.status === 'ended' && result.exitCode === 0
  // The line is redacted before it is cut to 2000, since a secret cut in half might no longer be
  // recognized.
  store.audit.append({
    botId, runId: run.id, kind: 'autocheck.finished',
    detail: {
      conversationId, round, command: cutText(store.redact(line), 2000),
      reasonCode: hasPassed ? 'passed' : result.status === 'ended' ? 'failed' : result.status,
      ...(result.status === 'ended' && { exitCode: result.exitCode }),
    },
  })
}
