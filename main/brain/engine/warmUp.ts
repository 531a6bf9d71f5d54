import { prepareApi } from '#platform/models/adapter.ts'

import type { Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'

/** By then the first screen has its data. */
const DELAY_MS = 1500

/** Loads what the first message would otherwise wait for, and nothing that it won't need. */
export function scheduleWarmUp(brain: Brain): () => void {
  const timer = setTimeout(() => {
    const provider = brain.store.settings.get().defaultModel?.provider
    const api = provider === undefined ? undefined : modelProviders(brain).providers.api(provider)
    // The first message meets a failure again, and tells it.
    if (api) prepareApi(api).catch(() => {})
  }, DELAY_MS).unref()
  return () => clearTimeout(timer)
}
