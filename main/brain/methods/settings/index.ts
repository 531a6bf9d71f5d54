/*
 * Reads and changes the settings, and emits settings.changed after each change. When the main Bot
 * is to be initialized as well, one transaction makes sure of the Bot and its topic, gives it the
 * chosen model and stores the settings. The flag that asks for this is taken off the patch before
 * it reaches the store.
 */
import type { Settings, SettingsPatch } from '#contract/settings/settings.ts'

import type { Brain } from '../../brain.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'settings.get': () => brain.store.settings.get(),
  'settings.set': ({ initializeMainBot, ...patch }) => {
    const settings = initializeMainBot ? setWithMainBot(brain, patch) : brain.store.settings.set(patch)
    brain.emit('settings.changed', settings)
    return settings
  },
}))

/** The first choice of a model is also the main Bot's. */
function setWithMainBot(brain: Brain, patch: Omit<SettingsPatch, 'initializeMainBot'>): Settings {
  const { store } = brain
  // If storing the settings fails at the end, the Bot's model and topic are undone with it.
  const { settings, botId } = store.database.transaction(() => {
    const { id } = store.bots.ensureMainBot()
    if (patch.defaultModel) {
      // A choice without a thinking preference writes null to the Bot, not undefined.
      const { provider, id: modelId, thinkingLevel, thinkingPreference = null } = patch.defaultModel
      store.bots.update(id, { modelProvider: provider, modelId, thinkingLevel, thinkingPreference })
    }
    store.topics.ensureDm(id)
    return { settings: store.settings.set(patch), botId: id }
  })
  // Sent after the transaction has returned; settings.changed follows from the caller.
  brain.emit('bots.changed', { botId, reason: 'updated' })
  brain.emit('sidebar.changed', { conversationKey: `dm:${botId}` })
  return settings
}
