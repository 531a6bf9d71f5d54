import { randomUUID } from 'node:crypto'

import type { ReviewSummary } from '#contract/changes/review.ts'
import type { DeliveryEvidence } from '#contract/receipts/evidence.ts'
import type { EvidenceReferences } from '#contract/receipts/evidenceMethods.ts'
import type { StoredToolCall } from '#store/messages/toolCallRow.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { evidence as words } from '../../words/evidence.ts'
import { findLogFiles } from '../commands/logFiles.ts'
import { budgetRootOf } from '../execution/budgetRoot.ts'
import { scopeOf } from '../execution/plans.ts'

type Of<Kind extends DeliveryEvidence['kind']> = Extract<DeliveryEvidence, { kind: Kind }>
type Facts = { [Kind in DeliveryEvidence['kind']]: Omit<Of<Kind>, 'id' | 'botId' | 'conversationId' | 'rootRunId' | 'runId' | 'createdAt'> }[DeliveryEvidence['kind']]

/** What Bots point to when they say that work is done. */
export class Evidence {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /** The commands of a run that it can point to, newest first. */
  commandsOf({ outlet: { messageId } }: RunContext): StoredToolCall[] {
    return messageId === undefined ? [] : this.#brain.store.toolCalls.list(messageId).filter(isEndedCommand)
  }

  /** Records all of these or, when one is not the Bot's own in this conversation, none. */
  async record(run: RunContext, { toolRecordIds = [], reviewIds = [], computerStepIds = [], unverified = [] }: EvidenceReferences): Promise<number> {
    const { store } = this.#brain
    const scope = scopeOf(run)
    const isOwn = (found: { readonly botId: string; readonly conversationId: string | null } | undefined): boolean =>
      found?.botId === scope.botId && found.conversationId === scope.conversationId
    // Steps on the desktop are nobody's as long as there are none.
    if (computerStepIds.length > 0) throw new Error(words.unknown(computerStepIds))
    const commands = await Promise.all(toolRecordIds.map(async (id) => {
      const call = store.toolCalls.get(id)
      const owner = store.deliveryEvidence.toolRun(id)
      if (!call || !owner || !isOwn(owner) || !isEndedCommand(call)) throw new Error(words.unknown([id]))
      const logs = await findLogFiles(this.#brain.dataDir, owner, call.toolCallId)
      return { id, runId: owner.runId, call, logAvailable: logs.length > 0 }
    }))
    const reviews = reviewIds.map((id) => {
      const review = store.reviews.get(id)
      if (!review || !isOwn(review.summary)) throw new Error(words.unknown([id]))
      return review.summary
    })
    for (const { id, runId, call, logAvailable } of commands) {
      const { toolCallId, status: toolStatus, exitCode, durationMs } = call
      this.#add(runId, scope, { kind: 'command', toolCallId, toolStatus, exitCode, durationMs, logAvailable }, id)
    }
    for (const review of reviews) this.review(review)
    for (const label of unverified.map((text) => store.redact(text).slice(0, 500))) this.#add(run.id, scope, { kind: 'unverified', label, source: 'agent' }, label)
    return commands.length + reviews.length + unverified.length
  }

  review(review: ReviewSummary): void {
    this.#add(review.parentRunId, review, { kind: 'review', review }, review.id)
  }

  #add(runId: string, { botId, conversationId }: { readonly botId: string; readonly conversationId: string }, facts: Facts, sourceId: string): void {
    const { store } = this.#brain
    const run = store.runs.get(runId)
    const rootRunId = run ? budgetRootOf(store, run) : runId
    const { id } = store.deliveryEvidence.create({ ...facts, id: randomUUID(), botId, conversationId, runId, rootRunId, createdAt: new Date().toISOString() }, sourceId)
    this.#brain.emit('delivery.evidence.changed', { id, botId, conversationId })
  }
}

const isEndedCommand = ({ tool, status }: StoredToolCall): boolean => tool === 'run_command' && status !== 'pending' && status !== 'running'
