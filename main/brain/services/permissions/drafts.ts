import type { Approval } from '#contract/approvals/approval.ts'
import type { DraftMetadata, DraftStatus } from '#contract/drafts/draft.ts'
import type { DraftMethods } from '#contract/drafts/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params } from '#contract/rpc/tables.ts'
import { ExecError } from '#platform/base/execError.ts'
import { sleep } from '#platform/base/wait.ts'
import type { DraftPayload } from '#store/drafts/draftPayload.ts'

import type { Brain } from '../../brain.ts'
import type { WantedSend } from '../../tools/wants.ts'
import type { Cards } from './cards.ts'
import { digestOf } from './digestOf.ts'

type Resolution = Params<typeof DraftMethods, 'drafts.resolve'>

/** How long the answer to "send" waits for the outcome; pages hear of a later one. */
const OUTCOME_MS = 20_000

/** What would be sent, held back until the person has read it. Each draft is decided once and dispatched once. */
export class Drafts {
  readonly #brain: Brain
  readonly #cards: Cards
  readonly #outcomes = new Map<string, PromiseWithResolvers<DraftStatus>>()
  /** By draft, the run that is to send it. */
  readonly #senders = new Map<string, string>()
  readonly #dispatched = new Set<string>()

  readonly #goOn: (card: Approval) => boolean

  /** `goOn` lets a Bot go on whose run ended before the person decided, and tells whether it can. */
  constructor(brain: Brain, cards: Cards, goOn: (card: Approval) => boolean) {
    this.#brain = brain
    this.#cards = cards
    this.#goOn = goOn
  }

  /** Stored together with its card. */
  create({ id, runId }: Approval, draft: DraftMetadata, { args, content, contentField, definitionDigest, target }: WantedSend): void {
    const payload: DraftPayload = { args, content, contentField, snapshotDigest: digestOf(JSON.stringify(args)), definitionDigest, targetDigest: digestOf(target) }
    this.#brain.store.drafts.create(id, draft, payload)
    this.#senders.set(id, runId)
  }

  /** A later run goes on with it. */
  handTo(runId: string, approvalId: string): void {
    this.#senders.set(approvalId, runId)
  }

  /** What the person wanted sent and the run never began to send has failed; nobody else will. */
  runEnded(runId: string): void {
    for (const [id, sender] of this.#senders) {
      if (sender !== runId) continue
      this.#senders.delete(id)
      if (!this.#dispatched.has(id) && this.#brain.store.drafts.get(id)?.view.status === 'sending') this.#finish(id, 'failed')
    }
  }

  async resolve({ approvalId, action, content, rememberTarget = false, rememberTool }: Resolution): Promise<DraftStatus> {
    const { store } = this.#brain
    const stored = store.drafts.get(approvalId)
    const card = store.approvals.get(approvalId)
    if (!stored || !card) throw new RpcError(RpcErrorCodes.draftUnavailable, 'draft_unavailable')
    const { view: { draft, status }, payload } = stored
    if (status !== 'pending') throw new RpcError(RpcErrorCodes.draftResolved, 'draft_already_resolved')
    if (Date.parse(card.expiresAt) <= Date.now()) return this.#expire(approvalId)
    const isEdited = content !== undefined && content !== payload.content
    if ((isEdited && !draft.editable) || (rememberTarget && !draft.canRememberTarget) || rememberTool) throw new RpcError(RpcErrorCodes.invalidParams, 'approval_answer_not_offered')
    const sent = content ?? payload.content
    const isSent = action === 'send'
    const outcome = Promise.withResolvers<DraftStatus>()
    if (isSent) this.#outcomes.set(approvalId, outcome)
    const isPossible = store.database.transaction(() => {
      if (isSent && !this.#cards.isAwaited(approvalId) && !this.#goOn(card)) return false
      store.drafts.claim(approvalId, action, sent, digestOf(sent), isEdited)
      if (rememberTarget && card.grantScope) store.grants.create({ botId: card.botId, groupId: store.runs.get(card.runId)?.groupId ?? null, category: 'send_out', scope: card.grantScope })
      this.#cards.end(approvalId, { status: isSent ? 'allowed' : 'denied', actor: 'user', remembered: rememberTarget })
      return true
    })
    if (!isPossible) return this.#expire(approvalId)
    this.#tell(approvalId)
    if (!isSent) return 'discarded'
    const ended = await Promise.race([outcome.promise, sleep(OUTCOME_MS)])
    if (ended === 'failed' || ended === 'unknown') throw new RpcError(RpcErrorCodes.draftExecutionFailed, ended === 'unknown' ? 'draft_execution_uncertain' : 'draft_execution_failed')
    return ended ?? 'sending'
  }

  /** Sends what the person left of a draft, once. What was refused before anything went out has failed; of all else nobody knows. */
  async dispatch<Result>(approvalId: string, send: (content: string) => Promise<Result>): Promise<Result> {
    const { drafts } = this.#brain.store
    const draft = drafts.get(approvalId)
    if (!draft) throw new ExecError('authorization_changed')
    drafts.beginDispatch(approvalId)
    this.#dispatched.add(approvalId)
    try {
      const result = await send(draft.payload.content)
      this.#finish(approvalId, 'sent')
      return result
    } catch (error) {
      this.#finish(approvalId, error instanceof ExecError ? 'failed' : 'unknown')
      throw error
    } finally {
      this.#dispatched.delete(approvalId)
    }
  }

  #expire(approvalId: string): never {
    this.#cards.end(approvalId, { status: 'expired', actor: 'system' })
    this.#tell(approvalId)
    throw new RpcError(RpcErrorCodes.draftExpired, 'draft_expired')
  }

  #finish(approvalId: string, status: 'sent' | 'failed' | 'unknown'): void {
    this.#brain.store.drafts.finish(approvalId, status)
    this.#outcomes.get(approvalId)?.resolve(status)
    this.#outcomes.delete(approvalId)
    this.#tell(approvalId)
  }

  #tell(approvalId: string): void {
    const view = this.#brain.store.drafts.get(approvalId)?.view
    if (view) this.#brain.emit('drafts.changed', { approvalId, conversationId: view.conversationId, status: view.status })
  }
}
