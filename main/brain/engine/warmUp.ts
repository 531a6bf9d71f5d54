import type { ModelApi } from '#platform/models/providers.ts'
import { rehearse } from '#platform/models/rehearse.ts'

import type { Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { dateText } from './prompt.ts'

/** By then the first screen has its data, or the person has finished with a change. */
const DELAY_MS = 1500

/**
 * Goes once through what a reply needs. Most of its code is loaded, compiled and prepared when it first runs, which the
 * first message would otherwise wait for.
 */
export function scheduleWarmUp(brain: Brain): () => void {
  const { providers, models } = modelProviders(brain)
  let timer: NodeJS.Timeout | undefined
  let prepared: ModelApi | undefined

  const warmUp = async (): Promise<void> => {
    const { defaultModel } = brain.store.settings.get()
    const api = defaultModel && providers.api(defaultModel.provider)
    if (!api || api === prepared) return
    prepared = api
    await models.find(defaultModel)
    await rehearse(api)
    dateText(new Date())
  }
  const schedule = (): void => {
    clearTimeout(timer)
    // The first message meets a failure again, and tells it.
    timer = setTimeout(() => void warmUp().catch(() => {}), DELAY_MS).unref()
  }
  schedule()
  const unsubscribe = providers.onChange(schedule)
  return () => {
    unsubscribe()
    clearTimeout(timer)
  }
}
