import type { Bot } from '#contract/bots/bot.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'
import type { NewBot } from '#store/bots/botsRepo.ts'

import type { Brain } from '../../brain.ts'

type Given = 'modelProvider' | 'modelId' | 'thinkingLevel'

export interface BotToMake extends Omit<NewBot, Given>, Partial<Pick<NewBot, 'thinkingLevel'>> {
  /** Else that of all new Bots. */
  model?: ModelPreference | undefined
}

/** A new Bot with a conversation to begin in. With `exactName` a name that is taken is refused and gets no number. */
export function makeBot({ store }: Brain, { model, thinkingLevel, ...fields }: BotToMake, options: { exactName: boolean }): Bot {
  const { defaultModel } = store.settings.get()
  const chosen = model ?? defaultModel
  return store.database.transaction(() => {
    const bot = store.bots.create(
      {
        ...fields,
        modelProvider: chosen?.provider ?? null,
        modelId: chosen?.id ?? null,
        thinkingLevel: thinkingLevel ?? defaultModel?.thinkingLevel ?? 'medium',
      },
      options,
    )
    store.topics.ensureDm(bot.id)
    return bot
  })
}

export function announceBot(brain: Brain, { id: botId }: Bot): void {
  brain.emit('bots.changed', { botId, reason: 'created' })
  brain.emit('sidebar.changed', { conversationKey: `dm:${botId}` })
}
