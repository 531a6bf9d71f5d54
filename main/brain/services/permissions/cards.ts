import type { Approval, ApprovalFact } from '#contract/approvals/approval.ts'
import { approvalPausesAtDeadline } from '#contract/approvals/deadline.ts'
import type { ApprovalFinalStatus } from '#contract/approvals/policy.ts'
import type { AuditDetail } from '#contract/audit/detail.ts'
import { untilAborted } from '#platform/base/wait.ts'
import type { NewApproval } from '#store/approvals/approvalsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { services as live } from '../live/index.ts'
import type { Judgement } from './act.types.ts'

/** How a card ended, and who ended it. */
export interface Ending {
  readonly status: ApprovalFinalStatus
  readonly actor: 'user' | 'automatic' | 'system'
  readonly remembered?: boolean
  readonly superseded?: boolean
}

interface Asking {
  /** What would be decided by now. */
  readonly judgeAgain: () => Promise<Judgement['decision']>
  /** Called in the transaction that stores the card, for what belongs to it. */
  readonly stored?: ((card: Approval) => void) | undefined
}

interface Waiting extends Pick<Asking, 'judgeAgain'> {
  readonly card: Approval
  readonly end: (status: ApprovalFinalStatus) => void
  /** Folders that the person opened for this one call. */
  readonly opened: string[]
}

/** The questions that Bots have put to the person. They are stored, so that they outlive the runs and the process. */
export class Cards {
  readonly #brain: Brain
  readonly #waiting = new Map<string, Waiting>()
  readonly #deadlines = new Map<string, NodeJS.Timeout>()
  /** Runs that ended since nobody answered; they go on once somebody does. */
  readonly #paused = new WeakSet<RunContext>()

  constructor(brain: Brain) {
    this.#brain = brain
    for (const card of brain.store.approvals.pending({ limit: 200 })) this.#watch(card)
    brain.onStop(async () => this.#deadlines.forEach((timer) => clearTimeout(timer)))
  }

  /** Asks, and waits for the answer. When nobody answers in time the run ends, and most cards stay open. Stopping the run closes them. */
  async ask(question: NewApproval, run: RunContext, signal: AbortSignal, { judgeAgain, stored }: Asking): Promise<{ id: string; status: ApprovalFinalStatus; opened: readonly string[] }> {
    const { store } = this.#brain
    const card = store.database.transaction(() => {
      const created = store.approvals.create(question)
      stored?.(created)
      return created
    })
    const { promise, resolve } = Promise.withResolvers<ApprovalFinalStatus>()
    const opened: string[] = []
    this.#waiting.set(card.id, { card, judgeAgain, end: resolve, opened })
    this.#watch(card, run)
    this.#brain.emit('approval.requested', card)
    live(this.#brain).refresh()
    this.#record(card, 'approval.requested', {})
    try {
      return { id: card.id, status: await untilAborted(promise, signal), opened }
    } catch (error) {
      // What still waits when the program is closed can be answered later, too.
      if (!this.#paused.has(run) && !this.#brain.stopping.aborted) this.end(card.id, { status: 'cancelled', actor: 'system' })
      throw error
    } finally {
      this.#waiting.delete(card.id)
    }
  }

  /** Whether a run waits for the answer. */
  isAwaited(id: string): boolean {
    return this.#waiting.has(id)
  }

  /** Opens a folder for the call that waits; false when none does any more. */
  open(id: string, folder: string): boolean {
    const opened = this.#waiting.get(id)?.opened
    opened?.push(folder)
    return opened !== undefined
  }

  /** Gives the card as it ended, or nothing when that was earlier. Inside a transaction, others hear of it once that has committed. */
  end(id: string, { status, actor, remembered = false, superseded = false }: Ending): Approval | undefined {
    const { store } = this.#brain
    return store.database.transaction(() => {
      const card = store.approvals.resolve(id, status, { remembered, superseded })
      if (!card) return undefined
      // One that was decided about is no longer pending.
      if (card.draft && store.drafts.get(id)?.view.status === 'pending') store.drafts.finish(id, 'expired')
      this.#record(card, 'approval.resolved', { status, actor, remember: remembered, ...(actor === 'user' && { decision: status === 'allowed' ? 'allow' : 'deny' }) })
      store.database.afterCommit(() => {
        clearTimeout(this.#deadlines.get(id))
        this.#deadlines.delete(id)
        this.#brain.emit('approval.resolved', { id, status, remembered, ...(superseded && { superseded }) })
        live(this.#brain).refresh()
        this.#waiting.get(id)?.end(status)
      })
      return card
    })
  }

  /** Closes the cards of what something else than their answers has allowed or forbidden meanwhile. */
  async reconsider(): Promise<void> {
    for (const { card, judgeAgain } of [...this.#waiting.values()]) {
      const decision = await judgeAgain()
      if (decision === 'ask') continue
      const ended = this.end(card.id, { status: decision === 'allow' ? 'allowed' : 'auto_denied', actor: 'automatic' })
      if (decision === 'allow' && ended && this.#brain.store.topicPermissions.get(card.conversationId ?? '').autoApprovedAt) this.#brain.store.toolCalls.markYoloApproval(card.id, card.risk)
    }
  }

  /** The conversation went on without an answer to these. */
  supersede(botId: string, topicId: string): void {
    for (const { id, conversationId } of this.#brain.store.approvals.pending({ botId, limit: 200 })) {
      if (conversationId === topicId && !this.isAwaited(id)) this.end(id, { status: 'cancelled', actor: 'system', superseded: true })
    }
  }

  #watch(card: Approval, run?: RunContext): void {
    const left = Date.parse(card.expiresAt) - Date.now()
    this.#deadlines.set(card.id, setTimeout(() => {
      this.#deadlines.delete(card.id)
      if (!approvalPausesAtDeadline(card) || run?.request.lateApproval === 'expires') this.end(card.id, { status: 'expired', actor: 'system' })
      else if (run) {
        this.#record(card, 'approval.paused', {})
        this.#paused.add(run)
        run.finish('approval_paused')
      }
    }, Math.max(0, left)))
  }

  #record({ id: approvalId, botId, runId, conversationId, toolCallId, category, risk, facts, explanation = [] }: Approval, kind: 'approval.requested' | 'approval.resolved' | 'approval.paused', detail: object): void {
    this.#brain.store.audit.append({
      botId, runId, kind,
      detail: { approvalId, toolCallId, category, risk, policySteps: explanation.map(({ code }) => code), ...placeOf(facts), ...(conversationId && { conversationId }), ...detail },
    })
  }
}

/** What was asked for, by its programs, file or site. Facts with names of their own may hold content, which no log is to keep. */
function placeOf(facts: readonly ApprovalFact[]): Pick<AuditDetail, 'programs' | 'path' | 'domain'> {
  const valuesOf = (kind: ApprovalFact['kind']): string[] => facts.flatMap((fact) => (fact.kind === kind && !fact.label && !fact.labelKey ? fact.value : []))
  const programs = valuesOf('program')
  if (programs.length > 0) return { programs }
  const [path] = [...valuesOf('write'), ...valuesOf('read')]
  if (path) return { path }
  const [site = ''] = valuesOf('network')
  const domain = site === 'network_target_unknown' ? undefined : URL.parse(site.includes('://') ? site : `https://${site}`)?.hostname
  return domain ? { domain } : {}
}
