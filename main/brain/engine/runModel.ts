import type { Bot } from '#contract/bots/bot.ts'
import type { ModelInfo } from '#contract/providers/model.ts'
import type { ModelPreference, ThinkingLevel } from '#contract/providers/modelReference.ts'
import type { AgentModel } from '#platform/agent/run.ts'

import type { Brain } from '../brain.ts'
import { services as modelProviders } from '../services/providers/index.ts'
import { UNKNOWN_MODEL } from '../services/providers/capabilities.ts'
import { AgentError } from './agentError.ts'
import type { RunCause } from './runContext.ts'

export interface ModelChoice extends ModelPreference {
  readonly thinkingLevel: ThinkingLevel
}

/** The model that a Bot answers with in a topic: that of a group's task, the topic's own, else the Bot's, else the default one. */
export function chooseModel({ store }: Brain, bot: Bot, conversationId: string | undefined, inGroup: Pick<RunCause, 'groupId' | 'taskId'> = {}): ModelChoice | undefined {
  const override = conversationId && store.topics.runModelOverride({ ...inGroup, botId: bot.id, conversationId })
  if (override) return { thinkingLevel: bot.thinkingLevel, ...override }
  if (bot.modelProvider && bot.modelId) return { provider: bot.modelProvider, id: bot.modelId, thinkingLevel: bot.thinkingLevel }
  return store.settings.get().defaultModel ?? undefined
}

/** For small tasks beside a conversation: the model that the person chose for them, else the one that answers there. */
export function chooseSideModel(brain: Brain, bot: Bot, conversationId: string | undefined): ModelChoice | undefined {
  const { auxiliaryModel } = brain.store.settings.get()
  const chosen = auxiliaryModel ? { ...auxiliaryModel, thinkingLevel: 'off' as const } : undefined
  return isUsable(brain, chosen) ? chosen : chooseModel(brain, bot, conversationId)
}

/** Whether a reply can be asked for at all; what the provider thinks of it shows only then. */
export function isUsable(brain: Brain, choice: ModelChoice | undefined): choice is ModelChoice {
  const { providers } = modelProviders(brain)
  const provider = choice && providers.find(choice.provider)
  return provider !== undefined && providers.isConfigured(provider)
}

export interface RunModel extends AgentModel {
  /** US dollars for a million tokens; nothing when nobody knows. */
  readonly cost: ModelInfo['cost'] | undefined
}

export async function resolveModel(brain: Brain, choice: ModelChoice): Promise<RunModel> {
  const { providers, models } = modelProviders(brain)
  const [provider, known] = await Promise.all([providers.endpoint(choice.provider), models.find(choice)])
  if (!provider) throw new AgentError('no_model')
  // The person may have entered a model that nobody here has heard of; its provider decides.
  const { contextWindow, maxTokens, input, reasoning } = known ?? UNKNOWN_MODEL
  return {
    provider,
    id: choice.id,
    contextWindow,
    readsImages: input.includes('image'),
    cost: known?.cost,
    ...(reasoning && { thinking: choice.thinkingLevel }),
    // This API always wants a limit, and its client guesses a low one for other vendors' models.
    ...(provider.api === 'anthropic-messages' && { maxTokens }),
  }
}
