/*
 * Builds the receipt of a run and keeps it for as long as its fingerprint stays the same. `get`
 * finds the run and its budget root, compares fingerprints and either reuses the kept receipt or
 * has `#build` gather one from the store, the checkpoints and the helpers for activity and
 * accounts. Memories are added afresh on each request and are not part of what is kept.
 */
import { type RunReceipt, RECEIPT_FILES } from '#contract/receipts/receipt.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Run } from '#contract/runs/run.ts'
import { dropOldest } from '#platform/base/dropOldest.ts'

import type { Brain } from '../../brain.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { budgetRootOf } from '../execution/budgetRoot.ts'
import { activityOf } from './activity.ts'
import { memoriesOf, raiseOf, spendingOf, tasksOf, uncertainOf, unverifiedOf } from './accounts.ts'

const MAX_KEPT = 200

const SOURCES = { chat: 'chat', routine: 'routine', wake: 'wake', subtask: 'subtask' } as const
/**
 * A status without an entry here is shown as 'running'.
 */
const OUTCOMES: Partial<Record<Run['status'], RunReceipt['outcome']>> = { done: 'done', error: 'failed', aborted: 'stopped' }
const BACKGROUND_TRIGGER = /^background_finished:([\da-f-]{36})$/

/** Accounts of what runs did, for as long as nothing changes that they tell of. */
export class Receipts {
  readonly #brain: Brain
  /**
   * By run id, in the order of last use, which decides what is dropped first.
   */
  readonly #kept = new Map<string, { readonly fingerprint: string; readonly receipt: RunReceipt }>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  async get(runId: string, signal: AbortSignal): Promise<RunReceipt> {
    const { store } = this.#brain
    const run = store.runs.get(runId)
    // A run that has no message yet is refused just like one that doesn't exist.
    if (!run?.messageId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_run')
    const { messageId } = run
    const rootRunId = budgetRootOf(store, run)
    // Taken before the build, so a change that comes during it leaves an older fingerprint behind,
    // and the next request builds again.
    const fingerprint = `${store.runReceipts.fingerprint(runId, rootRunId)}:${messageId}`
    const kept = this.#kept.get(runId)
    // Setting a key that exists would leave it at its old place in the map; deleting it first
    // moves the run to the end. If the build then fails, nothing is kept and the next request
    // starts anew.
    this.#kept.delete(runId)
    const receipt = kept?.fingerprint === fingerprint ? kept.receipt : await this.#build({ ...run, messageId }, rootRunId, signal)
    this.#kept.set(runId, { fingerprint, receipt })
    dropOldest(this.#kept, MAX_KEPT)
    // Memories are reworded and deleted without the run.
    return { ...receipt, ...memoriesOf(store, messageId) }
  }

  async #build(run: Run & { messageId: string }, rootRunId: string, signal: AbortSignal): Promise<RunReceipt> {
    const { store } = this.#brain
    const { id: runId, messageId, botId, conversationId, groupId, startedAt, finishedAt } = run
    const facts = store.runReceipts.replyFacts(messageId)
    const evidence = store.runReceipts.evidence(rootRunId, runId)
    const turn = await checkpointsOf(this.#brain).turns.read(runId, signal)
    const { inputs, attachments, images, actions, approvals, codeAnalysis, failedCheck } = activityOf(store, runId)
    // A run without a trigger key, or with one of another form, gives undefined, which leaves out
    // both trigger fields.
    const backgroundCommandId = BACKGROUND_TRIGGER.exec(run.triggerKey ?? '')?.[1]
    // Adds up all files of the turn, also those beyond the listed ones; a file without line counts
    // adds 0.
    const sum = (count: 'added' | 'removed'): number => turn.files.reduce((total, file) => total + (file[count] ?? 0), 0)
    // A run is a group task only with both a task and a group; otherwise its kind decides. As
    // reason an error code goes before the stop reason, and an ordinary 'stop' gives null. The
    // helpers' fragments are spread, so sections with nothing to tell are absent.
    return {
      version: 1,
      runId, messageId, botId, conversationId, groupId, startedAt, finishedAt,
      ...(facts.groupExecution && { groupExecution: facts.groupExecution }),
      ...(codeAnalysis && { codeAnalysis }),
      source: run.taskId !== null && groupId !== null ? 'group_task' : SOURCES[run.kind],
      ...(backgroundCommandId && { trigger: 'background_finished', backgroundCommandId }),
      outcome: OUTCOMES[run.status] ?? 'running',
      reasonCode: run.errorCode ?? (run.stopReason === 'stop' ? null : run.stopReason),
      inputs,
      outputs: {
        files: turn.files.slice(0, RECEIPT_FILES).map(({ displayPath, kind, added, removed }) => ({ path: displayPath.slice(-1024), kind, added, removed })),
        filesTotal: turn.total, added: sum('added'), removed: sum('removed'), attachments, images,
      },
      approvals,
      actions,
      cost: spendingOf(store, runId, rootRunId),
      model: facts.model,
      ...tasksOf(store, runId, rootRunId),
      evidence: evidenceOf(evidence),
      ...(facts.projectNotesChanged && { projectNotesChanged: true }),
      ...(facts.outputContinuations !== null && { outputContinuations: facts.outputContinuations }),
      unverified: { ...unverifiedOf(store, runId, evidence, facts.planAtEnd), failedCheck },
      ...(facts.delivery && { delivery: facts.delivery }),
      ...raiseOf(store, run, rootRunId),
      ...uncertainOf(store, runId),
    }
  }
}

/**
 * Claims of the kind 'unverified' are in the same list but not counted here; `unverifiedOf`
 * reports them.
 */
function evidenceOf(evidence: readonly { readonly kind: string }[]): RunReceipt['evidence'] {
  const count = (wanted: string): number => evidence.filter(({ kind }) => kind === wanted).length
  return { commands: count('command'), screenshots: count('screenshot'), reviews: count('review') }
}
