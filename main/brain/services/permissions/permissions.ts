/*
 * Settles each tool call of a run: the call is turned into acts, these are judged against settings
 * and circumstances, and the result is a leave, a refusal or a question on a card. The constructor
 * hooks this into the runs, so a call enters through #authorize, which passes it to #decide and,
 * for every judgement, on to #examine. The public methods come from the person's side: they change
 * cards, levels, sites or grants, and several then have waiting cards judged again. Both sides
 * meet in the card store and in three in-memory collections keyed by run, task and card. A
 * judgement is not trusted across a wait, so after a question the call is examined a second time
 * before leave is given.
 */
import { isDeepStrictEqual } from 'node:util'

import type { Approval } from '#contract/approvals/approval.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import type { PermissionsSet } from '#contract/permissions/settings.ts'
import { RoutinePreauthInputSchema } from '#contract/routines/preauthorization.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { ExecError } from '#platform/base/execError.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { errorCode } from '#platform/base/systemError.ts'
import type { PermissionScope } from '#store/approvals/permissionsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import type { Decision, WantedCall } from '../../engine/authorization.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { noLeave, UnusableArguments, type Wants } from '../../tools/wants.ts'
import { calls as words } from '../../words/calls.ts'
import { files as fileWords } from '../../words/files.ts'
import { services as noticesOf } from '../notices/index.ts'
import type { Act, Circumstances, Judgement } from './act.types.ts'
import { actsOf } from './acts.ts'
import { checkAnswer, hasLasting, keepAnswer } from './answer.ts'
import { proposedSite, scopeOf, tellBlockedSite, withSite } from './blockedSites.ts'
import { Cards } from './cards.ts'
import { circumstancesOf } from './circumstances.ts'
import { continuationOf } from './continuation.ts'
import { Drafts } from './drafts.ts'
import { judge } from './judge.ts'
import { leaveFor } from './leave.ts'
import { type Places, placesOf } from './places.ts'
import { isSameQuestion, questionFor } from './question.ts'
import { ownCards } from './rules.ts'
import { isListed } from './sites.ts'
import { sshPlacesOf } from './sshHosts.ts'

/** A call as it was examined and judged at one moment. */
interface Opinion {
  /**
   * Compared in full after a question has been answered; a difference here voids the yes.
   */
  readonly acts: readonly Act[]
  readonly text: Wants['text']
  readonly places: Places
  readonly around: Circumstances
  readonly judgement: Judgement
}

/** Decides what Bots may do, and asks the person where it must. */
export class Permissions {
  readonly #brain: Brain
  readonly #cards: Cards
  readonly drafts: Drafts
  /** What was answered after a run had ended, by the run that goes on with it. Each answer is for one call. */
  readonly #answered = new Map<string, Approval>()
  /** Tasks for which the person allowed to read public pages. */
  readonly #readingTasks = new Set<string>()
  /** Cards whose answers hold for the next runs of their routines, too. */
  readonly #preauthorized = new Set<string>()

  /**
   * Hooks into the runs of this Brain: every call to be authorized comes here, a run that starts
   * supersedes cards of the same Bot and topic, and a run that ends drops an answer it has not
   * used along with its part in the drafts.
   */
  constructor(brain: Brain) {
    this.#brain = brain
    this.#cards = new Cards(brain)
    this.drafts = new Drafts(brain, this.#cards, (card) => this.#goOn(card))
    const all = runs(brain)
    all.authorize = (call, run) => this.#authorize(call, run)
    all.onStarted(({ botId, topicId }) => this.#cards.supersede(botId, topicId))
    all.onEnded(({ run }) => {
      this.#answered.delete(run.id)
      this.drafts.runEnded(run.id)
    })
  }

  /** Takes the person's answer to a card. Without a run that it could go to, the card is out of date, and nothing happens. */
  answer(answer: ApprovalAnswer): { superseded: boolean } {
    const { store } = this.#brain
    const card = store.approvals.get(answer.id)
    if (!card) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_approval')
    // Asked before the status, so that a late answer to a superseded card gets a quiet result,
    // while one that was already answered gets the busy error.
    if (card.superseded) return { superseded: true }
    if (card.status !== 'pending') throw new RpcError(RpcErrorCodes.busy, 'approval_resolved')
    // Its result is not used, so an answer that does not fit the card can only be stopped by an
    // error, here before anything is stored.
    checkAnswer(card, answer)
    const isAllowed = answer.decision === 'allow'
    // What the answer leaves behind and the end of the card are stored together or not at all.
    const superseded = store.database.transaction(() => {
      // The order of the conditions matters, because #goOn starts a run. It is reached only for a
      // yes that no waiting call takes up; a no never starts anything. A yes counts as superseded
      // only when nobody waits and no run can go on with it.
      const superseded = isAllowed && !this.#cards.isAwaited(card.id) && !this.#goOn(card)
      // A yes that reaches no run leaves no lasting permission either.
      if (isAllowed && !superseded) keepAnswer(this.#brain, card, answer)
      const status = superseded ? 'cancelled' : isAllowed ? 'allowed' : 'denied'
      this.#cards.end(card.id, { status, actor: 'user', remembered: isAllowed && hasLasting(answer), superseded })
      return superseded
    })
    const taskId = store.runs.get(card.runId)?.taskId
    // Set after the card has ended, yet in time: this method never awaits, so the call that waits
    // in #decide resumes only once it has returned.
    if (answer.preauthorize && isAllowed) this.#preauthorized.add(card.id)
    if (answer.allowTaskWeb && taskId) this.#readingTasks.add(taskId)
    this.#reconsider()
    return { superseded }
  }

  /** Closes all cards of a group that is about to go. */
  withdraw(groupId: string): void {
    const { approvals, topics } = this.#brain.store
    // Goes through the pending cards in pages of 200. The last id of a page is noted before its
    // cards are closed and serves as the mark for the next page, so closing cards does not shift
    // what follows. With 450 cards the pages hold 200, 200 and 50, and an empty fourth one ends
    // the loop.
    for (let cards = approvals.pending({ limit: 200 }), last: string | undefined; cards.length > 0; cards = approvals.pending({ limit: 200, before: last })) {
      last = cards.at(-1)?.id
      for (const { id, conversationId } of cards) {
        if (conversationId && topics.get(conversationId)?.groupId === groupId) this.#cards.end(id, { status: 'cancelled', actor: 'user' })
      }
    }
  }

  /** Changes levels and sites, which also decides about what waits. */
  set(change: PermissionsSet): void {
    const { store } = this.#brain
    // The main Bot stands in only for the audit entry and the change is stored as it came; without
    // any Bot it is stored but not audited.
    const { botId = store.bots.getMain()?.id, groupId } = change
    store.database.transaction(() => {
      store.permissions.set(change)
      if (botId) store.audit.append({ botId, kind: 'permissions.changed', detail: { actor: 'user', ...(groupId && { groupId }) } })
    })
    // Runs after the transaction, so that waiting cards are judged by settings that are already
    // stored.
    this.#reconsider()
  }

  /** Whether Bots go ahead in a topic without asking, where that may be allowed at all. */
  setAutoApproval(conversationId: string, isOn: boolean): void {
    const { store } = this.#brain
    const { autoApprovedAt } = store.topicPermissions.setAutoApproval(conversationId, isOn)
    this.#brain.emit('conversations.yolo.changed', { conversationId, enabled: isOn, enabledAt: autoApprovedAt })
    const botId = store.topics.get(conversationId)?.botId
    if (botId) store.audit.append({ botId, kind: 'yolo.changed', detail: { conversationId, decision: isOn ? 'allow' : 'deny', actor: 'user' } })
    this.#reconsider()
  }

  /** Lets the person pick a folder that the command of a card may change this once. */
  async addWritableFolder(id: string, signal: AbortSignal): Promise<boolean> {
    const card = this.#brain.store.approvals.get(id)
    if (card?.status !== 'pending' || !card.canAddWritableFolder) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_approval')
    const folder = await this.#brain.host.pickFolder(signal)
    // A picker closed without a choice gives null, and the card stays untouched. Otherwise the
    // folder is opened by its real path, the form in which places are compared elsewhere.
    return folder !== null && this.#cards.open(id, await realTarget(folder))
  }

  /** Allows the site that a notice proposes, and lets the Bot try again if the person wants that. */
  allowBlockedSite(noticeId: string, scopeName: 'bot' | 'group' | 'global', retry?: true | 'dismiss'): { scope: PermissionScope; hasRestarted: boolean } {
    const { store } = this.#brain
    const proposed = proposedSite(this.#brain, noticeId)
    // The deadline is taken out of the website here, so that writing the rest back to the notice
    // further down removes it. A second retry then finds no deadline and is turned away.
    const { notice, website: { retryUntil, ...website } } = proposed
    const scope = scopeOf(proposed, scopeName)
    const isOpen = retryUntil !== undefined && Date.parse(retryUntil) > Date.now()
    // Comes before the first change, so a retry that is too late does not widen the settings
    // either.
    if (retry === true && !isOpen) throw new RpcError(RpcErrorCodes.invalidParams, 'website_retry_expired')
    // Dismissing leaves the allowed sites as they are and only uses up the retry. The list in
    // effect for the scope is extended rather than replaced.
    if (retry !== 'dismiss') this.set({ ...scope, network: { domains: withSite(store.permissions.effective(scope).network, website.domain) } })
    // Who wants it tried again has said yes to just that.
    if (retry === true) store.topicPermissions.allowSite(notice.conversationId, website.domain)
    // One try for each notice.
    if (retry !== undefined && notice.sandbox) noticesOf(this.#brain).tell({ ...notice, sandbox: { ...notice.sandbox, website } })
    // A new run is started only if the one that met the block is no longer found among the runs;
    // otherwise the site is just allowed and hasRestarted is false.
    const continuation = retry === true && !runs(this.#brain).find(notice.runId) ? continuationOf(this.#brain, notice, words.siteAllowed(website.domain)) : undefined
    if (continuation) runs(this.#brain).start(continuation)
    return { scope, hasRestarted: continuation !== undefined }
  }

  revoke(grantId: string): void {
    const { store } = this.#brain
    const grant = store.grants.get(grantId)
    if (!grant) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_grant')
    // Only a revocation that took effect is audited, so revoking the same grant again adds no
    // second entry.
    if (store.grants.revoke(grantId)) store.audit.append({ botId: grant.botId, kind: 'grant.revoked', detail: { grantId, category: grant.category, ...(grant.groupId && { groupId: grant.groupId }) } })
  }

  async #authorize(call: WantedCall, run: RunContext): Promise<Decision> {
    try {
      // The await is needed: without it a rejection would pass by the catch below.
      return await this.#decide(call, run)
    } catch (error) {
      // Arguments that lead nowhere are the model's to mend.
      const reason = error instanceof ExecError || error instanceof UnusableArguments ? error.message : fileWords.bySystemCode[errorCode(error) ?? '']
      // Errors without words for the model are passed on instead of being turned into a refusal.
      if (reason === undefined) throw error
      return { allow: false, reason }
    }
  }

  /**
   * Gives the final word on one call. Tools without a policy, and those in a category that brings
   * its own cards, pass at once; the rest are examined and then refused, allowed or asked about.
   */
  async #decide(call: WantedCall, run: RunContext): Promise<Decision> {
    if (!call.tool.policy || ownCards.has(call.tool.policy.category)) return { allow: true, leave: noLeave }
    const opinion = await this.#examine(call, run)
    const { acts, places, around, judgement } = opinion
    const { decision, isAutoApproved } = judgement
    // Sites are listed by host alone, so a port is cut off: "example.com:443" becomes
    // "example.com".
    const onRefused = (target: string): void => tellBlockedSite(this.#brain, run, call.id, target.replace(/:\d+$/, ''))
    if (decision === 'deny') {
      // Looks for the first site that is missing from the list, since a call may touch several and
      // the notice should propose one that is really blocked.
      const site = judgement.reason === 'domain_not_allowed' && acts.find((act) => act.kind === 'site' && !isListed(act.host, around.settings.network))
      if (site && site.kind === 'site') tellBlockedSite(this.#brain, run, call.id, site.host)
      return this.#refuse(call, run, judgement)
    }
    if (decision === 'allow') {
      if (isAutoApproved) this.#change(call, run, (id) => this.#brain.store.toolCalls.markYolo(id, judgement.risk))
      return { allow: true, leave: leaveFor(acts, places, around, { judgement, onRefused }) }
    }
    const question = questionFor(call, run, { ...opinion, isolation: around.isolation })
    // What needs a yes but cannot be put as a question is refused.
    if (!question) return this.#refuse(call, run, { ...judgement, reason: 'user_confirmation_required' })
    let opened: readonly string[] = []
    let draftId: string | undefined
    const send = acts.find((act) => act.kind === 'send')
    const answered = this.#answered.get(run.id)
    if (answered && isSameQuestion(answered, question)) {
      // Used up by the first matching call, so the same question later in this run is asked anew.
      // An answer to a different question stays until the run ends.
      this.#answered.delete(run.id)
      draftId = send && answered.id
    } else {
      // Lets a waiting card be judged afresh when settings or other answers have changed
      // meanwhile.
      const judgeAgain = async () => (await this.#examine(call, run)).judgement.decision
      const { draft } = question
      const stored = send && draft ? (card: Approval) => this.drafts.create(card, draft, send) : undefined
      const answer = await this.#cards.ask(question, run, call.signal, { judgeAgain, stored })
      if (answer.status !== 'allowed') return { allow: false, reason: answer.status === 'denied' || answer.status === 'auto_denied' ? words.denied : words.unanswered }
      opened = answer.opened
      // delete is true only if the card was marked, so the mark is read and used up in one step.
      if (this.#preauthorized.delete(answer.id) && question.grantScope) run.request.routine?.preauthorize?.(RoutinePreauthInputSchema.parse({ category: question.category, scope: question.grantScope }))
      draftId = send && answer.id
    }
    // While somebody thought about it, it may have become something else.
    const now = await this.#examine(call, run)
    if (now.judgement.decision === 'deny') return this.#refuse(call, run, now.judgement)
    // The yes was given to these exact acts. If a path now leads elsewhere, for example, the acts
    // differ and the call is refused as changed.
    if (!isDeepStrictEqual(now.acts, acts)) return this.#refuse(call, run, { ...judgement, reason: 'changed' })
    return { allow: true, leave: leaveFor(now.acts, now.places, now.around, { judgement: now.judgement, opened, onRefused, ...(draftId && { dispatch: (send) => this.drafts.dispatch(draftId, send) }) }) }
  }

  async #examine(call: WantedCall, run: RunContext): Promise<Opinion> {
    const { policy, schema } = call.tool
    if (!policy) throw new TypeError('A tool without a policy needs no permission')
    // The input is parsed only if the policy states wants; without them the acts follow from the
    // policy and the places alone.
    const [wants = {}, places] = await Promise.all([policy.wants?.(schema.parse(call.input), this.#brain, run), placesOf(this.#brain, run.request)])
    const acts = await actsOf(policy, wants, places, { ...this.#brain.store.permissions.settings(), sshPlaces: () => sshPlacesOf(this.#brain) })
    const around = await circumstancesOf(this.#brain, call, run, acts, this.#readingTasks.has(run.request.cause?.taskId ?? ''))
    return { acts, text: wants.text, places, around, judgement: judge(acts, around) }
  }

  #refuse(call: WantedCall, { id: runId, request, ...run }: RunContext, { reason, category, risk, explanation }: Judgement): Decision {
    const { store } = this.#brain
    const text = words.notAllowed[reason] ?? words.refused
    // The pages know a step that planning held back by this very text.
    this.#change(call, run, (id) => store.toolCalls.update(id, { denialReason: reason, ...(reason === 'plan_readonly' && { summary: text }) }))
    // Written even when the run has no reply in which the call is stored.
    store.audit.append({
      botId: request.bot.id, runId, kind: 'policy.denied',
      detail: { conversationId: request.topicId, toolCallId: call.id, toolName: call.name, category, risk, reasonCode: reason, policySteps: explanation.map(({ code }) => code) },
    })
    return { allow: false, reason: text }
  }

  /** Starts a run that goes on with what one was asked about that has ended; false when nothing can. */
  #goOn(card: Approval): boolean {
    const continuation = continuationOf(this.#brain, card)
    if (!continuation) return false
    const { id } = runs(this.#brain).start(continuation)
    // The id exists only once the run has started, so the answer is filed directly afterwards, for
    // #decide to find when the run repeats its call.
    this.#answered.set(id, card)
    if (card.draft) this.drafts.handTo(id, card.id)
    return true
  }

  /** Changes what is stored of a call, if its run has a reply that keeps it. */
  #change(call: WantedCall, { outlet: { messageId } }: Pick<RunContext, 'outlet'>, change: (recordId: string) => void): void {
    // Without a message, or without a record of this call in it, nothing is changed and no error
    // is raised.
    const record = messageId && this.#brain.store.toolCalls.list(messageId).find(({ toolCallId }) => toolCallId === call.id)
    if (record) change(record.id)
  }

  /** One answer may have answered others that wait. */
  #reconsider(): void {
    // Nobody waits for this, so a failure is logged here rather than left as an unhandled
    // rejection.
    this.#cards.reconsider().catch((error: unknown) => logFault(this.#brain, { module: 'permissions', event: 'reconsider_failed' }, error))
  }
}
