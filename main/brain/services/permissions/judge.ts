/*
 * Turns what one call touches into a single judgement. Each act gets a rule, which for a command
 * depends on the first case that fits, and then the checks in judgeAct speak in a fixed order
 * until one of them decides. The verdicts are merged afterwards: the strictest decision wins,
 * while risk and explanation are gathered from all acts. No state is kept between calls, so
 * settings, grants and exceptions have to come in with the circumstances.
 */
import { homedir } from 'node:os'
import { isDeepStrictEqual } from 'node:util'

import type { GrantScope } from '#contract/approvals/grant.ts'
import type { PolicyStep } from '#contract/approvals/policy.ts'
import type { PolicyReason } from '#contract/approvals/reasons.ts'
import { isVeskManagerCategory } from '#contract/permissions/category.ts'
import { isInside } from '#platform/base/isInside.ts'
import { DANGERS } from '#platform/commandLine/analyze.ts'

import type { Act, ActOf, Circumstances, Judgement } from './act.types.ts'
import { exceptionsFor, programsOf } from './exceptions.ts'
import { covers, lastingScope } from './grants.ts'
import { outsideCase } from './outside.ts'
import { actionRules, commandRules, connectionRules, placeRules, type Rule, sendRules, siteRules } from './rules.ts'
import { isListed } from './sites.ts'

/**
 * The order carries the meaning: judge takes the first of these that some verdict has, so a single
 * deny outweighs any number of allows.
 */
const STRICTNESS = ['deny', 'ask', 'allow'] as const
const LEVEL_EFFECTS = { always: 'allow', ask: 'ask', never: 'deny' } as const

/** Decides about a call: the strictest of what is decided about each thing that it touches. */
export function judge(acts: readonly Act[], around: Circumstances): Judgement {
  // Stays in the order of the acts, because the check for services below looks verdicts up by
  // index.
  const judged = acts.map((act) => judgeAct(act, around))
  // A card that asks for nothing but services says just that.
  const isForServices = acts.some(serviceOf) && acts.every((act, index) => judged[index]?.decision === 'allow' || serviceOf(act))
  // The second pass happens only if each act that is not a service was already allowed. If a
  // command beside the service asks for itself, the first verdicts stand.
  const verdicts = isForServices ? acts.map((act) => judgeAct(act, around, { isForServices })) : judged
  // Only an empty list of acts gets as far as the fallback, and the check for a first verdict then
  // throws.
  const decision = STRICTNESS.find((each) => verdicts.some((verdict) => verdict.decision === each)) ?? 'deny'
  // With allow, ask, ask the two asks decide: the first of them gives reason and category, and its
  // scope is offered only if the other has an equal one.
  const deciding = verdicts.filter((verdict) => verdict.decision === decision)
  const [first] = deciding
  if (!first) throw new TypeError('A call without anything to decide about')
  return {
    ...first,
    risk: verdicts.some(({ risk }) => risk === 'danger') ? 'danger' : 'normal',
    explanation: verdicts.flatMap(({ explanation }) => explanation).slice(0, MAX_STEPS),
    // One answer for good has to cover all that is asked.
    grantScope: deciding.every(({ grantScope }) => isDeepStrictEqual(grantScope, first.grantScope)) ? first.grantScope : undefined,
    isAutoApproved: decision === 'allow' && verdicts.some(({ isAutoApproved }) => isAutoApproved),
  }
}

/**
 * Counted from the first act on. Steps of late acts may be cut off, but their decisions and risks
 * still count.
 */
const MAX_STEPS = 200

/** With a code that pages have a text for. */
type Step = PolicyStep & { readonly code: PolicyReason }

const serviceOf = (act: Act) => (act.kind === 'site' ? act.service : undefined)

/**
 * The first check that calls decide ends it, so the order is the precedence: main Bot and planning
 * come before the level, the level before the rule, and grants before automatic approval.
 */
function judgeAct(act: Act, around: Circumstances, { isForServices = false } = {}): Judgement {
  const { category } = act
  const level = around.settings.levels[category]
  // Compared by identity: only a site that got the very private rule is turned into a service. One
  // that is not listed or is already allowed keeps its rule.
  const rule: Rule = isForServices && serviceOf(act) && ruleFor(act, around) === siteRules.private ? siteRules.service : ruleFor(act, around)
  const explanation: PolicyStep[] = []
  const { risk = 'normal' } = rule
  // Adds the last step to the explanation shared within this call and takes the reason from it, so
  // it may run only once for each act.
  const decide = (decision: Judgement['decision'], step: Step, more: { grantScope?: GrantScope | undefined; isAutoApproved?: boolean } = {}): Judgement => {
    explanation.push(step)
    return { decision, reason: step.code, risk, category, explanation, isAutoApproved: false, ...more }
  }

  if (isVeskManagerCategory(category) && !around.isMainBot) return decide('deny', { axis: 'category', code: 'vesk_manager_main_only', effect: 'deny' })
  if (around.isPlanning && !onlyReads(act, around)) return decide('deny', { axis: 'intrinsic', code: 'plan_readonly', effect: 'deny' })
  const byLevel: Step = { axis: 'level', code: `permission_${level}`, effect: LEVEL_EFFECTS[level], level, source: around.sources[category] ?? 'default' }
  // Returns before grants are looked at, so nothing allowed earlier can override this level.
  if (level === 'never') return decide('deny', byLevel)
  explanation.push(byLevel)
  const { axis, code, effect } = rule
  // Such a rule is final. An allow passes without a card even where the level is ask, and a deny
  // holds where the level is always.
  if (effect === 'deny' || effect === 'allow') return decide(effect, { axis, code, effect })
  // Closes each later way around the card: the level always, grants, readable sites and automatic
  // approval.
  const isAskedAnyway = category === 'send_out' && around.confirmsEverySend
  // An info rule leaves the decision to the level. With always it is allowed here; with ask it
  // goes on, and unless something below allows it, ends as confirmation_required.
  if (effect === 'info' && level === 'always' && !isAskedAnyway) return decide('allow', { axis, code, effect })
  explanation.push({ axis, code, effect })
  if (rule.canLast && !isAskedAnyway) {
    const covering = (allowances: Circumstances['grants']): boolean => allowances.some((allowance) => allowance.category === category && covers(allowance.scope, act))
    if (covering(around.grants)) return decide('allow', { axis: 'grant', code: 'grant_matched', effect: 'allow' })
    if (covering(around.preauthorized)) return decide('allow', { axis: 'grant', code: 'routine_preauth_matched', effect: 'allow' })
    if (isReadable(act, around)) return decide('allow', { axis: 'grant', code: 'conversation_web_read', effect: 'allow' })
  }
  // Comes after the grants, so that what a grant covers is not marked as automatically approved.
  if (rule.canBeAutomatic && around.autoApproves && !isAskedAnyway) return decide('allow', { axis: 'yolo', code: 'yolo', effect: 'allow' }, { isAutoApproved: true })
  const grantScope = rule.canBeExcepted ? exceptedPrograms(act) : rule.canLast && !isAskedAnyway ? lastingScope(act) : undefined
  const reason = effect === 'ask' ? code : 'confirmation_required'
  return decide('ask', { axis: 'intrinsic', code: reason, effect: 'ask' }, { grantScope })
}

function ruleFor(act: Act, around: Circumstances): Rule {
  switch (act.kind) {
    case 'read':
    case 'write':
      return placeRules[act.place][act.kind]
    case 'site':
      // Checked before search and public, so neither can let a host through that the network
      // settings leave out.
      if (!isListed(act.host, around.settings.network)) return siteRules.notListed
      if (act.query !== undefined) return around.maySearch ? siteRules.chosenSearch : siteRules.search
      if (act.isPublic) return siteRules.public
      return isAllowedService(act, around) ? siteRules.allowedService : siteRules.private
    case 'paidModel':
      return siteRules.paid
    case 'command':
      if (act.ssh?.refusal) return { axis: 'boundary', code: act.ssh.refusal, effect: 'deny' }
      // The refusal holds only while outsideCase names no case. Otherwise commandCase decides, and
      // returns that outside case unless one of its earlier checks applies.
      if (act.docker?.refusal && !outsideCase(act, around)) return { axis: 'boundary', code: act.docker.refusal, effect: 'deny' }
      return commandRules[commandCase(act, around)]
    case 'secret':
      return { axis: 'secret', code: 'secret_grant_required', effect: 'ask', canLast: true, canBeAutomatic: true }
    case 'connection':
      return connectionRules[act.consent ?? 'first_use']
    case 'send':
      return sendRules[act.identity]
    case 'action':
      return actionRules[act.category] ?? { axis: 'category', code: 'permission_level', effect: 'info' }
  }
}

/**
 * Only the first case that fits is returned, even if several do: a command that raises its
 * privileges and also touches closed places is asAdministrator.
 */
function commandCase(act: ActOf<'command'>, around: Circumstances): keyof typeof commandRules {
  const { settings, isolation, exceptions } = around
  const { analysis } = act
  if (analysis.warnings.includes('privilege_escalation')) return 'asAdministrator'
  if (act.closed.length > 0) return 'touchesClosed'
  // judgeAct looks only at the level of the command's own category, so a never for writing files
  // or for the web has to be enforced here.
  if (analysis.writes.length > 0 && settings.levels.write_file === 'never') return 'writesDenied'
  if (act.usesNetwork && settings.levels.web === 'never') return 'networkDenied'
  const outside = outsideCase(act, around)
  if (outside) return outside
  if (act.ssh) return 'ssh'
  if (act.docker) return 'docker'
  if (act.removesRoot || analysis.warnings.some((warning) => DANGERS.has(warning))) return 'dangerous'
  if (!isolation.available && !isolation.windowsYoloConsent) return 'notIsolated'
  const allowedWrites = exceptionsFor(exceptions.writes, programsOf(act), ({ path }) => path)
  // One path outside the excepted folders is enough: with /data excepted, writing /data/x and
  // /srv/y is still writesOutside.
  if (act.outsideWrites.some((path) => !allowedWrites.some((allowed) => isInside(allowed, path)))) return 'writesOutside'
  if (act.outsideReads.length > 0) return 'readsOutside'
  // Reached only with the consent for Windows, since without it the missing isolation has returned
  // above.
  if (!isolation.available) return 'notIsolatedOnWindows'
  if (analysis.incomplete) return 'notUnderstood'
  const mayRead = settings.levels.read_file === 'always' && settings.levels.list_dir === 'always'
  return analysis.readonly && mayRead && !act.isBackground && !act.usesNetwork ? 'onlyReads' : 'isolated'
}

/** Those that an answer for good would be for. */
function exceptedPrograms(act: Act): GrantScope | undefined {
  // Nobody means the whole home or disk who allows a new file in it.
  const isNarrow = act.kind === 'command' && act.outsideReads.length === 0 && !act.outsideWrites.some((path) => isInside(path, homedir()))
  const of = isNarrow ? programsOf(act) : serviceOf(act)
  // Sorted, because judge compares scopes deeply and the same programs in another order would
  // count as different.
  return of?.root === undefined || of.programs.length === 0 ? undefined : { kind: 'programs', programs: [...of.programs].sort(), root: of.root }
}

function isAllowedService({ service }: ActOf<'site'>, { exceptions }: Circumstances): boolean {
  const allowed = service && exceptionsFor(exceptions.localServices, service, ({ target }) => target)
  // All targets have to be excepted: a service on two ports of which one is allowed still counts
  // as private.
  return !!allowed && service.targets.every((target) => allowed.includes(target))
}

const onlyReads = (act: Act, around: Circumstances): boolean => (act.kind === 'command' ? act.analysis.readonly && !act.isBackground : act.kind !== 'write' && around.onlyReads)

const isReadable = (act: Act, { readableSites }: Circumstances): boolean =>
  act.kind === 'site' && act.onlyReads && act.isPublic && (readableSites === 'public' || readableSites.has(act.host))
