import type { Bot } from '#contract/bots/bot.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import type { Topic } from '#contract/topics/methods.ts'

import { useSettings } from '../base/settings.ts'

/** With which model a Bot answers in a topic: the topic's own, else the Bot's, else the default one. */
export function useChosenModel({ modelProvider, modelId }: Bot, topic: Topic | null | undefined): ModelPreference | undefined {
  const { settings } = useSettings()
  const own = modelProvider && modelId ? { provider: modelProvider, id: modelId } : undefined
  const chosen = topic?.modelOverride ?? own ?? settings?.defaultModel
  return chosen ? { provider: chosen.provider, id: chosen.id } : undefined
}
