import { catalogIn } from '#builtin/catalog.ts'
import type { Bot } from '#contract/bots/bot.ts'
import { BUILTIN_MAX_BOTS, type BuiltinPlan, type BuiltinPlanSelection } from '#contract/builtin/methods.ts'
import type { BuiltinRoleView } from '#contract/builtin/role.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { resolveLanguage } from '#contract/text/language.ts'

import type { Brain } from '../../brain.ts'
import { services as roleUpdatesOf } from '../../services/roleUpdates/index.ts'
import { announceBot, makeBot } from '../bots/makeBot.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const language = () => resolveLanguage(store.settings.get().language, new Intl.Collator().resolvedOptions().locale)
  const catalog = () => catalogIn(language())
  const findRole = (id: string): BuiltinRoleView => {
    const role = catalog().roles.find((known) => known.id === id)
    if (!role) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_role')
    return role
  }
  const planFor = ({ roles, reuseExisting, duplicate }: BuiltinPlanSelection): BuiltinPlan => {
    const active = reuseExisting ? store.bots.list().filter(({ archivedAt }) => !archivedAt) : []
    const bots = [...new Set(roles)].map((roleId) => {
      const existing = duplicate.includes(roleId) ? undefined : active.find(({ role }) => role?.id === roleId)
      return { roleId, name: findRole(roleId).defaultBotName, ...(existing && { existingBotId: existing.id, existingBotName: existing.name }) }
    })
    return { bots, counts: { newBots: bots.filter(({ existingBotId }) => !existingBotId).length, maxBots: BUILTIN_MAX_BOTS } }
  }
  return {
    'builtin.catalog': catalog,
    'builtin.plan': planFor,
    'builtin.create': ({ source, ...selection }) => {
      const { bots, counts } = planFor(selection)
      if (counts.newBots > BUILTIN_MAX_BOTS) throw new RpcError(RpcErrorCodes.invalidParams, 'builtin_limit')
      // All of them or none.
      const made = store.database.transaction(() =>
        bots.filter(({ existingBotId }) => !existingBotId).map(({ roleId }) => makeFrom(brain, findRole(roleId))),
      )
      for (const bot of made) {
        announceBot(brain, bot)
        store.audit.append({ botId: bot.id, kind: 'team.created', detail: { reasonCode: source } })
      }
      return { botIds: made.map(({ id }) => id), reusedBotIds: bots.flatMap(({ existingBotId }) => existingBotId ?? []) }
    },
    'builtin.createBot': ({ roleId, ...wishes }) => {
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

interface Wishes {
  name?: string | undefined
  description?: string | undefined
}

function makeFrom(brain: Brain, role: BuiltinRoleView, { name, description }: Wishes = {}): Bot {
  const { avatar, persona } = role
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
