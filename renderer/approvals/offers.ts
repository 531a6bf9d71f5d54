/*
 * Turns a pending approval into the list of ways a person can allow it, each with its texts and
 * the partial answer to send. The 'once' offer is there for any request, and the wider ones are
 * appended in a fixed order when their own conditions hold. Danger, a paused request and the
 * request's source each remove certain offers. The two text helpers at the end only word the hint
 * of the 'always' offer and decide nothing.
 */
import type { Approval } from '#contract/approvals/approval.ts'
import type { GrantScope } from '#contract/approvals/grant.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import type { Translator } from '#contract/text/translator.ts'

import { modelDisplayName } from '../common/modelDisplayName.ts'
import { approvalFactText, isServiceApproval } from '../wording/approvalFacts.ts'

/** A way of allowing a request: its button, what it does beyond this once, and what is sent for it. */
export interface Offer {
  /**
   * A list holds at most one offer of each kind.
   */
  kind: 'once' | 'always' | 'directRun' | 'secrets' | 'website'
  label: string
  hint?: string
  /**
   * Fits the `more` argument of `useAnswer`, which spreads it over `remember: false`. An offer
   * that does not mention `remember` is therefore sent with false.
   */
  answer: Partial<ApprovalAnswer>
}

export interface OfferChoices {
  /** Nobody waits for the answer any longer: it can only count for this once. */
  paused: boolean
  /**
   * Read only for requests with `connectorConsent`, where it becomes the consent that is sent.
   */
  connectorScope: 'once' | 'bot' | 'all'
  /**
   * Goes out with the 'once' answer alone, and not when paused.
   */
  modelOptionId?: string | undefined
}

/**
 * Capitals, digits and underscores, starting with a letter, 64 characters at most: TOKEN passes,
 * token does not.
 */
const SECRET_NAME = /^[A-Z][A-Z0-9_]{0,63}$/

/** What the person can allow, the smallest first. */
export function approvalOffers(approval: Approval, { paused, connectorScope, modelOptionId }: OfferChoices, t: Translator): Offer[] {
  const { category, risk, searchDisclosure, connectorConsent, conversationWebDomain, taskWebRead, directRunRemember } = approval
  // Connector consent and search disclosure change the wording of this button. When paused, both
  // spreads receive a falsy value and add nothing, so the answer is an empty object.
  const once: Offer = {
    kind: 'once',
    label: t(connectorConsent ? 'approval.connectorAllow' : searchDisclosure ? 'search.allow' : 'approval.allowOnce'),
    answer: { ...(!paused && connectorConsent && { connectorConsent: connectorScope }), ...(!paused && modelOptionId && { modelOptionId }) },
  }
  // Reading the configuration of AI tools counts like danger here: either one rules out both
  // remembering and preauthorizing.
  const isHarmless = risk !== 'danger' && category !== 'read_ai_config'
  const canRemember = !paused && isHarmless && approval.canRemember && approval.rememberOnly !== 'secrets'
  // `paused` plays no part here, unlike in `canRemember`, because this concerns the routine's
  // later runs.
  const canPreauthorize = isHarmless && approval.source === 'routine' && approval.canPreauthorize === true
  const offers = [once]
  // Either reason is enough, and the answer tells them apart. A routine request with `canRemember:
  // false` and `canPreauthorize: true` sends `remember: false, preauthorize: true`. Where both
  // hold, the hint speaks of the routine.
  if (!connectorConsent && !searchDisclosure && (canRemember || canPreauthorize)) {
    const isService = isServiceApproval(approval)
    offers.push({
      kind: 'always',
      label: t(isService ? 'approval.sandboxRemember' : category === 'connector' ? 'approval.allowFuture' : 'approval.allowAlways'),
      hint: canPreauthorize
        ? t('approval.routineRememberHint', { scope: [t('routines.allowFuture'), scopeText(approval.grantScope, approval, t)].filter(Boolean).join(' · ') })
        : isService ? t('approval.sandboxRememberHint') : t('approval.alwaysHint', { scope: rememberText(approval, t) }),
      answer: { remember: canRemember, ...(canPreauthorize && { preauthorize: true }) },
    })
  }
  // Danger does not rule this one out: a dangerous request with `directRunRemember` for make
  // yields 'once' and 'directRun'.
  if (!paused && directRunRemember) {
    offers.push({
      kind: 'directRun',
      label: t('approval.directRunRemember'),
      hint: t('approval.directRunRememberHint', { ...directRunRemember }),
      answer: { rememberDirectRun: true },
    })
  }
  // A missing list becomes an empty one, which the length check below turns away. Without that
  // check `every` would be true for an empty list and offer to remember nothing.
  const secrets = approval.secretUses?.map(({ name }) => name) ?? []
  const isAttended = approval.source !== 'routine' && !approval.routineRunId
  // One unfitting name withdraws the offer for all secrets: TOKEN together with token leaves just
  // 'once'. Requests from a routine do not get it either.
  if (!paused && approval.canRememberSecrets && isAttended && risk !== 'danger' && secrets.length > 0 && secrets.every((name) => SECRET_NAME.test(name))) {
    offers.push({
      kind: 'secrets',
      label: t(secrets.length === 1 ? 'approval.allowTokenAlways' : 'approval.allowTokensAlways'),
      answer: { rememberSecrets: secrets },
    })
  }
  // One offer covers both cases. If both fields are set, the task's web reading wins in label,
  // hint and answer alike.
  if (!paused && (taskWebRead || conversationWebDomain)) {
    offers.push({
      kind: 'website',
      label: t(taskWebRead ? 'approval.allowTaskWeb' : 'approval.allowConversation'),
      hint: taskWebRead ? t('approval.taskWebsiteHint') : t('approval.conversationWebsiteHint', { domain: conversationWebDomain }),
      answer: taskWebRead ? { allowTaskWeb: true } : { allowConversation: true },
    })
  }
  return offers
}

/**
 * The order of the checks matters: a grant scope is more specific than the category, so a web
 * request that would grant submitting gets the submit text and not the general web one. Categories
 * without a case of their own end at the folder text.
 */
function rememberText(approval: Approval, t: Translator): string {
  const { category, grantScope, domain = '', facts } = approval
  if (category === 'connector') return t('approval.rememberConnector')
  if (grantScope?.kind === 'submit') return t('approval.rememberSubmit', { scope: grantScope.domain })
  if (grantScope?.kind === 'web_read') return t('approval.rememberWebRead')
  if (grantScope?.kind === 'paid_image') return t('approval.rememberPaidImage', { model: paidModel(grantScope, approval) })
  if (category === 'web') return t('approval.rememberWeb', { scope: domain })
  if (category === 'run_command') {
    // Script files are recorded as program facts too, marked by a prefix. They are left out, so
    // the hint names programs only.
    const programs = facts.filter(({ kind, value }) => kind === 'program' && !value.startsWith('script-file:'))
    return t('approval.rememberPrograms', { programs: programs.map((fact) => approvalFactText(fact, t)).join(', ') })
  }
  return t(category === 'write_file' ? 'approval.rememberWrite' : 'approval.rememberFolder')
}

/**
 * An undefined scope or a kind without a case gives an empty string, which the caller filters out,
 * so no separator is left dangling in the hint.
 */
function scopeText(scope: GrantScope | undefined, approval: Approval, t: Translator): string {
  switch (scope?.kind) {
    case 'workplace':
    case 'programs': return scope.root
    case 'folder': return scope.path
    case 'domain': return scope.domain
    case 'submit': return t('permissions.submitScope', { site: scope.domain })
    case 'web_read': return t('permissions.webReadScope')
    case 'paid_image': return t('permissions.paidImageScope', { model: paidModel(scope, approval) })
    default: return ''
  }
}

/**
 * The provider name carried by the approval wins over the provider in the scope.
 */
const paidModel = ({ provider, model }: Extract<GrantScope, { kind: 'paid_image' }>, { grantScopeProviderName }: Approval): string =>
  `${grantScopeProviderName ?? provider} · ${modelDisplayName(model)}`
