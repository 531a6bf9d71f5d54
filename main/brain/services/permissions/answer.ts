/*
 * Handles a person's answer to an approval card in two steps. `checkAnswer` compares the answer
 * with what the card offered and throws when it asks for more; `keepAnswer` then stores the
 * lasting parts as grants, exceptions or allowed sites. `keepAnswer` doesn't repeat those checks,
 * so an answer has to pass `checkAnswer` first.
 */
import type { Approval } from '#contract/approvals/approval.ts'
import { approvalDeadline } from '#contract/approvals/deadline.ts'
import type { Grant, GrantScope } from '#contract/approvals/grant.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import { type Category, CategorySchema } from '#contract/permissions/category.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { services as webSearchOf } from '../webSearch/index.ts'
import { rememberExceptions } from './exceptions.ts'

/** Refuses an answer that allows more than its card offered. */
export function checkAnswer(card: Approval, answer: ApprovalAnswer): void {
  // These are answered by methods of their own, which take more than a yes.
  if (card.draft || card.computer || card.login) refuse('unknown_approval')
  const { remember, rememberDirectRun, rememberSecrets = [], preauthorize, allowConversation, allowTaskWeb, allowSession, connectorConsent, modelOptionId } = answer
  // Any `connectorConsent` counts here, even "once", whereas `hasLasting` asks for more than
  // "once".
  const lasting = remember || rememberDirectRun || rememberSecrets.length > 0 || modelOptionId !== undefined || connectorConsent !== undefined
  const { paused } = approvalDeadline(card, Date.now())
  // A card without secret uses gives an empty set, so any name to remember is then refused.
  const names = new Set(card.secretUses?.map(({ name }) => name))
  // Each part reads as "not asked for, or offered", and one that fails refuses the whole answer. A
  // denial with `remember` fails the second part, since only "allow" may carry extras. `remember`
  // and `rememberDirectRun` exclude each other, and while the deadline is paused nothing lasting
  // is accepted.
  const isOffered =
    (!lasting || !paused) &&
    (answer.decision === 'allow' || !(lasting || preauthorize || allowConversation || allowTaskWeb || allowSession)) &&
    (!remember || (card.canRemember && card.rememberOnly === undefined && card.risk === 'normal' && card.category !== 'read_ai_config')) &&
    (!rememberDirectRun || (!!card.directRunRemember && !remember)) &&
    (rememberSecrets.length === 0 || (!!card.canRememberSecrets && card.risk === 'normal' && rememberSecrets.every((name) => names.has(name)))) &&
    (!preauthorize || !!card.canPreauthorize) &&
    (!allowConversation || card.conversationWebDomain !== undefined) &&
    (!allowTaskWeb || !!card.taskWebRead) &&
    (!allowSession || !!card.editorSession) &&
    (connectorConsent === undefined || card.connectorConsent !== undefined) &&
    (modelOptionId === undefined || !!card.modelOptions?.some(({ id }) => id === modelOptionId))
  if (!isOffered) refuse('approval_answer_not_offered')
}

/**
 * The type `never` lets callers use it where a value is expected.
 */
const refuse = (reason: string): never => {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}

/** Whether it holds beyond this once, and can be taken back. */
export const hasLasting = ({ remember, rememberDirectRun, connectorConsent = 'once' }: ApprovalAnswer): boolean => remember || rememberDirectRun === true || connectorConsent !== 'once'

/** Keeps what an answer allows beyond this once. */
export function keepAnswer(brain: Brain, card: Approval, { remember, rememberDirectRun, rememberSecrets = [], allowConversation, connectorConsent = 'once' }: ApprovalAnswer): void {
  const { store } = brain
  const { botId, runId, conversationId } = card
  // A run that isn't in the store counts as one without a group.
  const groupId = store.runs.get(runId)?.groupId ?? null
  // Each grant is written together with its audit entry, which names the card that led to it.
  // Unless told otherwise it goes to the card's Bot and the group of its run.
  const grant = (category: Category, scope: GrantScope, to: Pick<Grant, 'botId' | 'groupId'> = { botId, groupId }): void => {
    const { id: grantId } = store.grants.create({ ...to, category, scope })
    store.audit.append({ botId: to.botId, runId, kind: 'grant.created', detail: { grantId, category, approvalId: card.id, ...(to.groupId && { groupId: to.groupId }) } })
  }
  // A category that the schema doesn't know becomes undefined, and `remember` then creates no
  // grant.
  const category = CategorySchema.safeParse(card.category).data
  // For a scope of programs, `remember` stores exceptions as well as the grant. Under web the
  // grant is left out and the exceptions stand alone.
  const isForPrograms = remember && card.grantScope?.kind === 'programs'
  if (rememberDirectRun || isForPrograms) rememberExceptions(brain, card, rememberDirectRun === true)
  // What programs may reach by themselves is an exception alone.
  if (remember && card.grantScope && category && !(isForPrograms && category === 'web')) grant(category, card.grantScope)
  if (connectorConsent !== 'once' && card.grantScope) grant('connector', card.grantScope)
  // "all" comes on top of the grant above: each Bot in the store at this moment gets one without a
  // group. A Bot created later gets nothing from this loop.
  if (connectorConsent === 'all' && card.grantScope) for (const bot of store.bots.list()) grant('connector', card.grantScope, { botId: bot.id, groupId: null })
  if (card.searchDisclosure) webSearchOf(brain).agree()
  // One grant for each secret, under run_command, the category that secret acts carry.
  for (const name of rememberSecrets) grant('run_command', { kind: 'secret', name })
  if (allowConversation && conversationId && card.conversationWebDomain) store.topicPermissions.allowSite(conversationId, card.conversationWebDomain)
}
