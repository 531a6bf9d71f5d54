/*
 * Turns the catalog of roles and group templates into real Bots and groups. A selection first
 * becomes a plan, which says for each role whether a Bot is there to be reused; creating follows
 * the same planning code, then writes Bots and groups in one transaction and announces them
 * afterwards. A single Bot can also be made straight from a role, without a plan. Later updates of
 * a role are left to the role update service.
 */
import { catalogIn } from '#builtin/catalog.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { BuiltinGroupView } from '#contract/builtin/groupTemplate.ts'
import { BUILTIN_MAX_BOTS, BUILTIN_MAX_GROUPS, type BuiltinPlan, type BuiltinPlanSelection } from '#contract/builtin/methods.ts'
import type { BuiltinRoleView } from '#contract/builtin/role.ts'
import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { languageOf } from '../../language.ts'
import { announceGroup } from '../../services/groups/announceGroup.ts'
import { services as roleUpdatesOf } from '../../services/roleUpdates/index.ts'
import { announceBot, makeBot } from '../bots/makeBot.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  // Language and catalog are functions, so a change of the setting counts from the next call on.
  const language = () => languageOf(brain)
  const catalog = () => catalogIn(language())
  // Ids come from the caller, so an unknown one is refused as a bad parameter before anything is
  // made from it.
  const findRole = (id: string): BuiltinRoleView => {
    const role = catalog().roles.find((known) => known.id === id)
    if (!role) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_role')
    return role
  }
  const findTemplate = (id: string): BuiltinGroupView => {
    const template = catalog().groups.find((known) => known.id === id)
    if (!template) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_template')
    return template
  }
  // Only reads. Preview and creation share it, so they count alike as long as the store does not
  // change in between.
  const planFor = ({ groups: templateIds, roles, reuseExisting, duplicate }: BuiltinPlanSelection): BuiltinPlan => {
    // Without reuseExisting the list stays empty and every role counts as new. Archived Bots are
    // never offered for reuse.
    const active = reuseExisting ? store.bots.list().filter(({ archivedAt }) => !archivedAt) : []
    // A Set keeps the order of first mention, so a template that is named twice gives one group.
    const groups = [...new Set(templateIds)].map((templateId) => {
      const { name, coordinator, members, announcement } = findTemplate(templateId)
      return { templateId, name, coordinator, members, announcement }
    })
    // Roles picked singly come first, then those that the groups need, each once. Roles A and B
    // with a group of B and C make A, B, C: three Bots, with B serving both the person and the
    // group.
    const bots = [...new Set([...roles, ...groups.flatMap(({ members }) => members)])].map((roleId) => {
      // If several active Bots have the same role, the first in the list is taken. A role under
      // duplicate skips this search and gets a new Bot.
      const existing = duplicate.includes(roleId) ? undefined : active.find(({ role }) => role?.id === roleId)
      return { roleId, name: findRole(roleId).defaultBotName, ...(existing && { existingBotId: existing.id, existingBotName: existing.name }) }
    })
    const newBots = bots.filter(({ existingBotId }) => !existingBotId).length
    return { groups, bots, counts: { groups: groups.length, newBots, maxGroups: BUILTIN_MAX_GROUPS, maxBots: BUILTIN_MAX_BOTS } }
  }
  return {
    'builtin.catalog': catalog,
    'builtin.plan': planFor,
    'builtin.create': ({ source, ...selection }) => {
      // The plan is worked out again from the store, so a Bot archived since the preview is not
      // reused. Unknown ids and exceeded limits throw here, before the transaction begins. Reused
      // Bots do not count towards the limit.
      const { groups, bots, counts } = planFor(selection)
      if (counts.newBots > BUILTIN_MAX_BOTS || counts.groups > BUILTIN_MAX_GROUPS) throw new RpcError(RpcErrorCodes.invalidParams, 'builtin_limit')
      // All of them or none.
      const made = store.database.transaction(() => {
        // Bots come before groups, because a group is created with the ids of its members.
        const newBots = bots.filter(({ existingBotId }) => !existingBotId).map(({ roleId }) => makeFrom(brain, findRole(roleId)))
        // Later entries of a Map replace earlier ones with the same key. A role without a Bot
        // first maps to undefined, and then to the id of the one just made; a reused role keeps
        // its existing id.
        const idOfRole = new Map([...bots.map(({ roleId, existingBotId }) => [roleId, existingBotId] as const), ...newBots.map(({ role, id }) => [role?.id, id] as const)])
        return { newBots, newGroups: groups.map(({ templateId }) => makeGroup(brain, findTemplate(templateId), idOfRole)) }
      })
      // Announced only after the transaction has returned, so that nobody hears of a Bot or group
      // that was rolled back.
      for (const bot of made.newBots) {
        announceBot(brain, bot)
        store.audit.append({ botId: bot.id, kind: 'team.created', detail: { reasonCode: source } })
      }
      for (const { id } of made.newGroups) announceGroup(brain, id, 'created')
      return { botIds: made.newBots.map(({ id }) => id), groupIds: made.newGroups.map(({ id }) => id), reusedBotIds: bots.flatMap(({ existingBotId }) => existingBotId ?? []) }
    },
    'builtin.createBot': ({ roleId, ...wishes }) => {
      // Neither looks for an existing Bot nor checks the limits: asked twice for the same role, it
      // makes two Bots.
      const bot = makeFrom(brain, findRole(roleId), wishes)
      announceBot(brain, bot)
      store.audit.append({ botId: bot.id, kind: 'team.created', detail: { reasonCode: 'role' } })
      return { bot }
    },
    'builtin.update.preview': ({ botId }) => roleUpdatesOf(brain).preview(botId, language()),
    'builtin.update.apply': ({ botId, toVersion, revision }) => {
      roleUpdatesOf(brain).adopt(botId, toVersion, revision)
      return { ok: true }
    },
    'builtin.update.dismiss': ({ botId, version }) => {
      roleUpdatesOf(brain).decline(botId, version)
      return { ok: true }
    },
    'builtin.update.restore': ({ botId }) => ({ ok: true, failed: roleUpdatesOf(brain).restore(botId) }),
  }
})

/**
 * Runs inside the transaction of its caller and expects the Bots to exist already. Members that
 * have no id in the map are left out.
 */
function makeGroup({ store }: Brain, { name, coordinator, members, announcement, welcome }: BuiltinGroupView, idOfRole: ReadonlyMap<string | undefined, string | undefined>): Group {
  // Whoever leads the group speaks first.
  const botIds = [coordinator, ...members.filter((role) => role !== coordinator)].flatMap((role) => idOfRole.get(role) ?? [])
  // With coordinator B and members A, B, C the order becomes B, A, C, so the first id is the
  // leader. If the coordinator has no Bot, the next member takes that place; with no members at
  // all, no coordinator is set.
  const group = store.groups.create({ name, botIds, announcement, ...(botIds[0] && { coordinatorBotId: botIds[0] }) })
  // The welcome is the fixed text of the template, stored as a finished answer of the leader; no
  // model is asked for it. It does not mark the conversation as unread.
  store.messages.insert({ conversationId: group.conversationId, role: 'assistant', botId: group.coordinatorBotId, status: 'done', content: welcome, markUnread: false })
  return group
}

/**
 * What the person may decide about a Bot from a role; whatever is missing comes from the role.
 */
interface Wishes {
  name?: string | undefined
  description?: string | undefined
}

/**
 * Makes the Bot without announcing it, which is left to the caller, who may still be inside a
 * larger transaction. An empty description counts as none: the prompt is then the persona alone,
 * and the summary of the role stands in. A name, by contrast, is replaced only when it is
 * undefined, and one that was given must be used exactly.
 */
function makeFrom(brain: Brain, role: BuiltinRoleView, { name, description }: Wishes = {}): Bot {
  const { avatar, persona } = role
  // Keeps the Bot and its automatic check together: if setting the check fails, the Bot is not
  // left behind without it.
  return brain.store.database.transaction(() => {
    const bot = makeBot(brain, {
      name: name ?? role.defaultBotName,
      avatarShape: avatar.shape,
      avatarColor: avatar.color,
      avatarEyes: avatar.eyes,
      systemPrompt: description ? `${persona}\n\n${description}` : persona,
      description: description || role.summary,
      norms: role.norms,
      permissionOverrides: role.permissionOverrides,
      role: { id: role.id, version: role.version },
      quickPrompts: role.quickPrompts,
    }, { exactName: name !== undefined })
    if (role.autoCheck) brain.store.botAutoCheck.setDefault(bot.id, true)
    return bot
  })
}
