/*
 * Collects, for one call, what a judgement needs besides the acts themselves: levels, grants,
 * sites, sandbox state and the modes that are on. Everything is read from the stores at the time
 * of the call, so a changed setting counts from the next one. A topic in a group takes its levels
 * from the group instead of the Bot, except that the Bot's own "never" and its wish to confirm
 * each send stay in force.
 */
import type { Category } from '#contract/permissions/category.ts'
import type { Isolation } from '#contract/permissions/settings.ts'
import { availability } from '#platform/sandbox/sandbox.ts'

import type { Brain } from '../../brain.ts'
import type { WantedCall } from '../../engine/authorization.ts'
import type { RunContext } from '../../engine/runContext.ts'
import type { Act, Circumstances } from './act.types.ts'
import { services as webSearchOf } from '../webSearch/index.ts'
import { exceptionsOf } from './exceptions.ts'

/** All that decides about a call now. */
export async function circumstancesOf(brain: Brain, { tool }: WantedCall, { request }: RunContext, acts: readonly Act[], readsPublicSites: boolean): Promise<Circumstances> {
  const { store } = brain
  const { bot, topicId, routine } = request
  // What a member hands on is done by the rules of its group, too.
  const groupId = store.topics.inGroup(topicId)?.groupId ?? null
  // Either the group or the Bot, not a mix: a member's own levels have no say in a group topic,
  // apart from what is read through `own` below.
  const scope = groupId === null ? { botId: bot.id } : { groupId }
  const overrides = store.permissions.overrides(scope)
  const categories = [...new Set(acts.map(({ category }) => category))]
  // Just categories with an override get a source; one that is missing here runs on its default
  // level.
  const sources = categories.filter((category) => overrides[category] !== undefined).map((category): [Category, 'bot' | 'group'] => [category, groupId === null ? 'bot' : 'group'])
  const own = store.permissions.overrides({ botId: bot.id })
  // What the person has forbidden a Bot no group gives back to it.
  const forbidden = categories.filter((category) => own[category] === 'never')
  const settings = store.permissions.effective(scope)
  const { autoApprovedAt, sites } = store.topicPermissions.get(topicId)
  // The forbidden entries are spread last, and so win. If the group has web on "always" and the
  // Bot has it on "never", the level becomes "never" and the source "bot", so that the explanation
  // points to the right place.
  return {
    settings: { ...settings, levels: { ...settings.levels, ...Object.fromEntries(forbidden.map((category) => [category, 'never' as const])) } },
    sources: Object.fromEntries([...sources, ...forbidden.map((category) => [category, 'bot' as const] as const)]),
    grants: categories.flatMap((category) => store.grants.inForce(bot.id, groupId, category)),
    preauthorized: routine?.preauthorized ?? [],
    readableSites: readsPublicSites ? 'public' : new Set(sites),
    isolation: await isolationOf(brain),
    exceptions: exceptionsOf(store.settings.get()),
    isPlanning: store.executionSettings.forRuns({ botId: bot.id, conversationId: topicId }).mode === 'plan',
    onlyReads: tool.attributes.readOnly,
    autoApproves: autoApprovedAt !== null,
    isMainBot: bot.isMain,
    maySearch: webSearchOf(brain).config() !== null,
    // Its own, which no group can take away.
    confirmsEverySend: own.confirmEverySend ?? false,
  }
}

/** Whether commands run in a sandbox on this computer. */
export async function isolationOf({ store }: Brain): Promise<Isolation> {
  const isolation = await availability()
  if (isolation.available) return { available: true }
  const { reason } = isolation
  // The consent is passed on for this one reason; for another one the field is absent, whatever
  // the setting says.
  return { available: false, reason, ...(reason === 'windows_unisolated' && { windowsYoloConsent: store.settings.get().yoloUnisolatedCommands }) }
}
