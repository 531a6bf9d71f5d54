import type { ChatRecovery } from '#contract/chat/recovery.ts'
import type { ModelPreference, ThinkingLevel } from '#contract/providers/modelReference.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { type Run as RunRecord, RUN_INTERRUPTED } from '#contract/runs/run.ts'

import type { Brain } from '../../brain.ts'
import { chooseModel, type ModelChoice } from '../../engine/runModel.ts'
import { startReply } from '../../engine/startReply.ts'
import { recovery as words } from '../../words/recovery.ts'
import { budgetRootOf } from './budgetRoot.ts'

export interface RunReference {
  readonly botId: string
  readonly conversationId: string
  readonly runId: string
}

/** How far back a run is looked for that goes on with another. */
const MAX_LATER = 50
const MAX_UNCERTAIN = 20

/**
 * Goes on with work that did not come to its end. The new run shares the journal of the old one, so what may have taken
 * effect is told and not repeated.
 */
export class Recovery {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** What a crash or a stop of the program cut off. */
  resume(reference: RunReference): string {
    const ended = this.#ended(reference)
    const requested = this.#successorOf(ended)
    if (requested) return requested
    if (ended.stopReason !== RUN_INTERRUPTED) refuse('run_not_interrupted')
    return this.#goOn(ended, words.interrupted)
  }

  /** What its cost cap stopped, for half of that cap more. */
  raiseBudget(reference: RunReference): string {
    const { store } = this.#brain
    const ended = this.#ended(reference)
    const requested = this.#successorOf(ended)
    if (requested) return requested
    const rootRunId = budgetRootOf(store, ended)
    if (ended.errorCode !== 'budget_exhausted' || store.budgets.get(rootRunId)?.exhaustedReason !== 'cost') refuse('budget_not_exhausted')
    if (store.runs.hasRunAfter(ended.id)) refuse('run_superseded')
    return store.database.transaction(() => {
      const budget = store.budgets.raiseCost(rootRunId) ?? refuse('budget_raise_unavailable')
      const { costUsd } = budget.limits
      store.audit.append({
        botId: ended.botId, runId: ended.id, kind: 'run.resumed',
        detail: { reasonCode: 'budget_raised', ...(costUsd !== null && { costUsd }), ...(budget.costRaises && { amountUsd: budget.costRaises.baseUsd / 2 }) },
      })
      store.database.afterCommit(() => this.#brain.emit('execution.budget.changed', budget))
      return this.#goOn(ended, words.budgetRaised)
    })
  }

  /** What failed or was stopped, perhaps on another model. */
  retry(reference: RunReference, choice: { model?: ModelPreference | undefined; thinkingLevel?: ThinkingLevel | undefined }): string {
    const { store } = this.#brain
    const ended = this.#ended(reference)
    const requested = this.#successorOf(ended)
    if (requested) return requested
    if (!hasFailed(ended)) refuse('run_not_failed')
    const bot = store.bots.get(ended.botId)
    const usual = bot && chooseModel(this.#brain, bot, ended.conversationId)
    const { model = usual, thinkingLevel = usual?.thinkingLevel ?? 'off' } = choice
    return this.#goOn(ended, words.retried, model && { provider: model.provider, id: model.id, thinkingLevel })
  }

  /** Whether a run can be tried again. */
  stateOf(run: RunRecord): ChatRecovery['continuation'] {
    if (run.finishedAt === null) return 'active'
    if (this.#successorOf(run)) return 'already_requested'
    return isResumable(run) && hasFailed(run) ? 'ready' : 'unavailable'
  }

  #ended({ runId, botId, conversationId }: RunReference): RunRecord {
    const run = this.#brain.store.runs.get(runId)
    if (run?.botId !== botId || run.conversationId !== conversationId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_run')
    if (run.finishedAt === null) refuse('run_active')
    if (!isResumable(run)) refuse('run_not_resumable')
    return run
  }

  /** The run that goes on with this one already, unless that failed, too. */
  #successorOf({ id, conversationId, botId }: RunRecord): string | undefined {
    const later = this.#brain.store.runs.list({ conversationId, botId }, { limit: MAX_LATER })
    return later.find(({ afterRunId, status }) => afterRunId === id && status !== 'error' && status !== 'aborted')?.id
  }

  #goOn(ended: RunRecord, reason: string, model?: ModelChoice): string {
    const { store } = this.#brain
    const { id, conversationId: topicId, userMessageId } = ended
    const bot = store.bots.get(ended.botId)
    const topic = store.topics.get(topicId)
    if (!bot || bot.archivedAt || !topic || topic.archivedAt) refuse('topic_unavailable')
    const uncertain = store.toolJournal.uncertain(id, MAX_UNCERTAIN).map(({ tool }) => tool)
    return store.database.transaction(() => {
      const run = startReply(this.#brain, {
        bot, topicId, replyTo: userMessageId, text: words.goOn(reason, uncertain), cause: { afterRunId: id }, ...(model && { model }),
      })
      // With nothing left to spend, only a new budget lets the work go on.
      const isExhausted = model !== undefined && ended.errorCode === 'budget_exhausted'
      store.runRecovery.record(run.id, { resumedFrom: id, ...(!isExhausted && { rootRunId: store.runRecovery.root(id) ?? id }) })
      return run.id
    })
  }
}

/** All others are begun again by whoever began them. */
const isResumable = ({ kind }: RunRecord): boolean => kind === 'chat'

const hasFailed = ({ status, stopReason }: RunRecord): boolean => status !== 'done' || stopReason === 'length'

function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.busy, reason)
}
