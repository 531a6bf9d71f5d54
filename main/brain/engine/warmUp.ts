import { prepareApi } from '#platform/models/adapter.ts'

import type { Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'

/** By then the first screen has its data. */
const DELAY_MS = 1500

/** Loads what the first message would otherwise wait for, and nothing that it won't need. */
export function scheduleWarmUp(brain: Brain): () => void {
  const timer = setTimeout(() => {
    const { defaultModel } = brain.store.settings.get()
    const { providers, models } = modelProviders(brain)
    const api = defaultModel && providers.api(defaultModel.provider)
    // The first message meets a failure again, and tells it.
    if (api) Promise.all([prepareApi(api), models.find(defaultModel)]).catch(() => {})
  }, DELAY_MS).unref()
  return () => clearTimeout(timer)
}
