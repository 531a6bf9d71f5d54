/*
 * Serves the life of a Bot from creation and copying to archiving, restoring and deletion. New
 * Bots go through `makeBot` and then `announceBot`. Archiving, restoring and updating write to the
 * store before they emit `bots.changed`, so whoever reads again on that event finds the new state.
 * A Bot can be deleted only once it is archived, and neither step is allowed while it belongs to a
 * group.
 */
import { randomInt } from 'node:crypto'

import { BOT_AVATAR_COLORS } from '#contract/bots/avatarColors.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { logFault } from '../../../log/fault.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { person } from '../../services/memory/owners.ts'
import { services as skillsOf } from '../../services/skills/index.ts'
import { removeBot } from '../../services/upkeep/removeArchivedBots.ts'
import { defineMethods } from '../handlers.ts'
import { announceBot, makeBot } from './makeBot.ts'
import { nameFrom } from './nameFrom.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const runs = runsOf(brain)
  return {
    'bots.list': ({ includeArchived, ...page } = {}) => store.bots.page(page, includeArchived),
    'bots.profile': ({ botId }) => {
      const bot = store.bots.get(botId)
      if (!bot) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
      const memories = store.memories.list([{ scope: 'bot', ownerId: botId }, person], { limit: 100 })
      return { bot, memories, ...store.memoryProposals.ofBot(botId), permissionOverrides: bot.permissionOverrides ?? {} }
    },
    'bots.create': ({ description, name, systemPrompt, avatarShape, avatarColor, ...fields }) => {
      // A name the person gave is taken exactly, and refused if it is in use; one derived from the
      // description may get a number instead.
      const bot = makeBot(brain, {
        ...fields,
        description,
        name: name ?? nameFrom(description),
        systemPrompt: systemPrompt ?? description,
        avatarShape: avatarShape ?? 'blob',
        avatarColor: avatarColor ?? BOT_AVATAR_COLORS[randomInt(BOT_AVATAR_COLORS.length)] ?? 'blue',
        avatarEyes: 'marks',
      }, { exactName: name !== undefined })
      announceBot(brain, bot)
      return bot
    },
    'bots.duplicate': async ({ botId }) => {
      const original = store.bots.get(botId)
      if (!original || original.archivedAt || original.kind === 'agent') throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
      // What is taken out here must not pass to the copy, which gets its own id and times and is
      // not a main Bot. Provider and model id are taken out because `makeBot` expects them as one
      // `model`.
      const { id: _id, isMain: _isMain, createdAt: _createdAt, updatedAt: _updatedAt, modelProvider, modelId, ...fields } = original
      // If either half is missing the copy has no model of its own, and `makeBot` falls back to
      // the default one.
      const model = modelProvider && modelId ? { provider: modelProvider, id: modelId } : undefined
      // The copy brings the original's name, which is already taken, so an exact name would be
      // refused.
      const bot = makeBot(brain, { ...fields, model }, { exactName: false })
      // What the person declined of its role, they declined for both.
      store.botRoles.set(bot.id, store.botRoles.get(botId))
      // A copy that lacks a skill is still a Bot.
      await skillsOf(brain).skills.copyAll(botId, bot.id).catch((error: unknown) => logFault(brain, { module: 'skills', event: 'copy_failed' }, error))
      // Announced last, so that clients hear of the copy when its role and skills have been dealt
      // with.
      announceBot(brain, bot)
      return bot
    },
    'bots.archive': ({ botId }) => {
      const bot = store.bots.get(botId)
      if (!bot || bot.isMain) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
      // A Bot has to leave its groups first; `busy` tells this apart from a Bot that can't be
      // archived at all.
      if (store.groups.idsForBot(botId).length > 0) throw new RpcError(RpcErrorCodes.busy, 'bot_archive_has_groups')
      store.bots.archive(botId)
      // Nobody would see what it still does.
      for (const run of runs.active) if (run.botId === botId) run.stop()
      brain.emit('bots.changed', { botId, reason: 'archived' })
      return { ok: true }
    },
    'bots.delete': ({ botId }) => {
      // An unknown Bot and one that isn't archived are refused alike.
      if (!store.bots.get(botId)?.archivedAt) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
      if (store.groups.idsForBot(botId).length > 0) throw new RpcError(RpcErrorCodes.busy, 'bot_archive_has_groups')
      // Archiving stops the runs without waiting for them, so one may still be active here.
      if (runs.active.some((run) => run.botId === botId)) throw new RpcError(RpcErrorCodes.busy, 'bot_at_work')
      removeBot(brain, botId, { userConfirmed: true })
      return { ok: true }
    },
    'bots.restore': ({ botId }) => {
      // One transaction, so that a Bot doesn't come back without its conversation in the sidebar.
      // The event follows outside, once both are stored.
      const bot = store.database.transaction(() => {
        const restored = store.bots.update(botId, { archivedAt: null })
        if (!restored) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
        store.sidebar.open(`dm:${botId}`)
        return restored
      })
      brain.emit('bots.changed', { botId, reason: 'updated' })
      return bot
    },
    'bots.archived': (page) => store.bots.archived(page),
    'bots.update': ({ botId, expectedNorms, ...change }) => {
      // The comparison and the write share a transaction, so the norms can't change between them.
      // If the caller expects 'A' but 'B' is stored, nothing is written; a Bot without norms
      // matches an empty text. Without `expectedNorms` the change is made unchecked.
      const bot = store.database.transaction(() => {
        const current = store.bots.get(botId)
        if (!current) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
        if (expectedNorms !== undefined && (current.norms ?? '') !== expectedNorms) {
          throw new RpcError(RpcErrorCodes.busy, 'bot_norms_changed')
        }
        // When `update` returns nothing, the reply is the Bot as it was just read.
        return store.bots.update(botId, change) ?? current
      })
      brain.emit('bots.changed', { botId, reason: 'updated' })
      return bot
    },
  }
})
