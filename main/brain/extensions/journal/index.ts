import { createHash } from 'node:crypto'

import type { ToolCall } from '#platform/agent/extension.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { TOOL_JOURNAL_IDENTITY_LIMIT, type ToolExecution } from '#store/runs/toolJournalRepo.ts'

import { journal as words } from '../../words/journal.ts'
import { defineExtension } from '../extension.ts'

/**
 * Writes down each call that has an effect before it is made, and how it ended. So work that is resumed after a crash
 * does nothing a second time that may have happened already.
 */
export const extensions = defineExtension((api, { store, logger }, { id: runId, request: { bot }, tools }) => {
  let root: string | undefined
  const open = new Map<string, string>()
  const hasEffect = ({ name }: ToolCall): boolean => tools[name]?.attributes.readOnly === false
  /** All equal calls of the work, and which of those of an earlier attempt this one repeats. */
  const look = ({ name, input }: ToolCall) => {
    root ??= store.runRecovery.root(runId) ?? runId
    const identity = { rootRunId: root, tool: name, argsDigest: digest(sorted(input)) }
    const equal = store.toolJournal.identity(identity.rootRunId, name, identity.argsDigest)
    return { identity, equal, earlier: equal.find(({ attemptId }) => attemptId !== runId) }
  }

  api.on('tool_call', ({ call }) => {
    if (!hasEffect(call)) return undefined
    const { equal, earlier } = look(call)
    if (!earlier) return equal.length > TOOL_JOURNAL_IDENTITY_LIMIT ? { refusal: words.tooOften } : undefined
    if (earlier.state === 'failed') return undefined
    store.toolJournal.claim(earlier.id, runId)
    if (earlier.state === 'done') return { refusal: words.done(earlier.resultSummary) }
    store.audit.append({ botId: bot.id, runId, kind: 'tool.journal.replay_blocked', detail: { toolName: call.name, reasonCode: 'journal_replay_unknown' } })
    return { refusal: words.unknown }
  })
  api.on('tool_execution_start', ({ call }) => {
    if (!hasEffect(call)) return
    const { identity, equal, earlier } = look(call)
    const attempt = { runId, attemptId: runId, toolCallId: call.id }
    if (earlier) return void open.set(call.id, store.toolJournal.restart(earlier.id, attempt).id)
    const key = { ...identity, ordinal: equal.length + 1 }
    const effectClass = effectOf(tools[call.name]?.policy?.category)
    open.set(call.id, store.toolJournal.create({ ...attempt, ...key, botId: bot.id, effectClass, idempotencyKey: digest(key) }).id)
  })
  api.on('tool_execution_end', ({ call, result, run }) => {
    const id = open.get(call.id)
    if (id === undefined) return
    open.delete(call.id)
    const text = store.redact(result.content.map((part) => (part.type === 'text' ? part.text : '')).join('\n'))
    const failure = run.signal.aborted ? 'unknown' : 'failed'
    try {
      store.toolJournal.finish(id, result.isError ? failure : 'done', { digest: digest(text), summary: text })
    } catch (error) {
      // It stays written down as one that may have happened, which is true.
      logger.warn({ module: 'run', event: 'tool_outcome_not_stored', runId, code: errorCode(error) })
    }
  })
})

/** What changes only files of this computer can be looked at afterwards. */
const effectOf = (category: string | undefined): ToolExecution['effectClass'] => (category === 'write_file' ? 'local_effect' : 'external')

const digest = (value: unknown): string => createHash('sha256').update(JSON.stringify(value) ?? '').digest('hex')

/** Models give the same arguments in any order. */
function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)).map(([key, item]) => [key, sorted(item)]))
}
