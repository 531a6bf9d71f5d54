/*
 * Takes an offer of a custom model provider in two steps. Staging keeps the whole request, key
 * included, in one variable under a fresh id and answers with a description that says only whether
 * there is a key. Resolving with that id uses the offer up, saves the provider, points the chosen
 * Bots at its model and emits the changes. A new offer replaces the one before, whose id then no
 * longer works.
 */
import { randomUUID } from 'node:crypto'

import type { Bot } from '#contract/bots/bot.ts'
import type { ProviderImportRequest } from '#contract/providers/import.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as modelProviders } from '../../services/providers/index.ts'
import { defineMethods } from '../handlers.ts'

const MAX_BOTS = 500
const PAGE = 200

export const methods = defineMethods((brain) => {
  const { store } = brain
  const { providers } = modelProviders(brain)
  /** One at a time: the owner shows no second one. The key stays here until the person has decided. */
  let staged: { readonly id: string; readonly request: ProviderImportRequest } | undefined

  // Walks the pages by the id of the last Bot found, until a page comes back shorter than PAGE.
  // 450 Bots make pages of 200, 200 and 50; with 600, the third page brings the count to 600 and
  // the slice cuts it to 500.
  const bots = (): Bot[] => {
    const found: Bot[] = []
    for (let before: string | undefined; found.length < MAX_BOTS; before = found.at(-1)?.id) {
      const page = store.bots.page({ limit: PAGE, ...(before && { before }) })
      found.push(...page)
      if (page.length < PAGE) break
    }
    return found.slice(0, MAX_BOTS)
  }

  return {
    'providerImport.stage': (intent) => {
      // An offer that was staged earlier stays open when this one is refused.
      if (intent.status === 'refused') return intent
      // The key is split off here, so that spreading the offer into the answer can't carry it
      // along.
      const { key, models: _, ...offer } = intent.request
      staged = { id: randomUUID(), request: intent.request }
      // Agents of other makers bring their own models, and this one draws no pictures.
      const offered = bots().filter(({ kind, category }) => kind !== 'agent' && category === 'chat')
      const wanted = offer.scope === 'default' ? offered : offered.filter(({ name }) => `bot:${name}` === offer.scope)
      return {
        status: 'review',
        ...offer,
        id: staged.id,
        hasKey: key !== undefined,
        bots: offered.map(({ id, name, avatarShape, avatarColor, avatarEyes }) => ({ id, name, avatarShape, avatarColor, avatarEyes })),
        initiallySelected: wanted.map(({ id }) => id),
      }
    },
    'providerImport.resolve': async ({ id, botIds }) => {
      const request = staged?.id === id ? staged.request : undefined
      // Cleared before the first await, so a second call with the same id finds nothing even while
      // the provider is still being saved. A failure further down doesn't bring the offer back.
      if (request) staged = undefined
      // No list means that the offer was declined, which succeeds even for an id that is no longer
      // known. An empty list is truthy: it goes on and saves the provider without giving it to a
      // Bot.
      if (!botIds) return { ok: true }
      if (!request) throw new RpcError(RpcErrorCodes.invalidParams, 'provider_import_expired')
      const { name, baseUrl, api, models, model, key } = request
      const provider = await providers.upsertCustom({ name, baseUrl, api, models: models.map((one) => ({ id: one })), ...(key && { apiKey: key }) })
      // Bots, audit entries and the default model change together or not at all. The provider has
      // to be saved before, because its id is written to them.
      store.database.transaction(() => {
        for (const botId of botIds) {
          if (!store.bots.update(botId, { modelProvider: provider, modelId: model })) continue
          store.audit.append({ botId, kind: 'provider.imported', summary: name })
        }
        // A default that somebody already chose is left alone.
        if (!store.settings.get().defaultModel) store.settings.set({ defaultModel: { provider, id: model, thinkingLevel: 'medium' } })
      })
      // Emitted after the transaction, so that a listener who reads the store finds the new
      // values.
      for (const botId of botIds) brain.emit('bots.changed', { botId, reason: 'updated' })
      brain.emit('settings.changed', store.settings.get())
      return { ok: true }
    },
  }
})
