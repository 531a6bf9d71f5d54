import type * as z from 'zod'

import { loopbackProviderHost } from '#contract/providers/endpoint.ts'
import { userText } from '#platform/models/message.ts'

import type { Brain } from '../../brain.ts'
import { AgentError } from '../../engine/agentError.ts'
import { isUsable, type ModelChoice, resolveModel } from '../../engine/runModel.ts'
import { costOf } from '../../extensions/budget/index.ts'

const MAX_MS = 120_000

export interface Spent {
  tokens: number
  costUsd: number
}

export interface Question<Answer> {
  readonly instructions: string
  readonly text: string
  /** Of the JSON that is asked for. */
  readonly schema: z.ZodType<Answer>
  /** What the request takes is added, also when its answer is of no use. */
  readonly spent: Spent
}

/** Asks for an answer in JSON. Fails with "candidates_invalid" for one that isn't what the schema describes. */
export async function askModel<Answer>(brain: Brain, choice: ModelChoice, { instructions, text, schema, spent }: Question<Answer>, signal: AbortSignal): Promise<Answer> {
  const ending = AbortSignal.any([signal, AbortSignal.timeout(MAX_MS)])
  const [{ provider, id: model, cost }, { streamModel }] = await Promise.all([resolveModel(brain, choice), import('#platform/models/stream.ts')])
  const messages = [{ role: 'system' as const, text: instructions }, userText(brain.store.redact(text))]
  let answer = ''
  for await (const piece of streamModel({ provider, model, messages, signal: ending })) {
    if (piece.type === 'text') answer += piece.text
    if (piece.type !== 'end') continue
    const { usage } = piece
    spent.tokens += usage.input + usage.output + usage.cacheRead + usage.cacheWrite
    spent.costUsd += costOf(usage, cost) ?? 0
  }
  const parsed = schema.safeParse(readJson(answer))
  if (!parsed.success) throw new Error('candidates_invalid')
  return parsed.data
}

/** Some models put it into a fence or say something around it. */
function readJson(answer: string): unknown {
  try {
    return JSON.parse(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1))
  } catch {
    return undefined
  }
}

/** The models that may look after memories, the preferred one first: small tasks have one of their own. */
export async function workModels(brain: Brain, { localOnly = false, botId }: { localOnly?: boolean; botId?: string } = {}): Promise<ModelChoice[]> {
  const { settings, bots } = brain.store
  const { auxiliaryModel, defaultModel } = settings.get()
  const bot = botId === undefined ? bots.getMain() : bots.get(botId)
  const own = bot?.modelProvider && bot.modelId ? { provider: bot.modelProvider, id: bot.modelId } : undefined
  const wanted = [auxiliaryModel, own, defaultModel].filter((model) => model != null).map(({ provider, id }): ModelChoice => ({ provider, id, thinkingLevel: 'off' }))
  const usable = wanted.filter((model, index) => isUsable(brain, model) && wanted.findIndex(({ provider, id }) => provider === model.provider && id === model.id) === index)
  const models = localOnly ? (await Promise.all(usable.map(async (model) => ((await isLocal(brain, model)) ? model : [])))).flat() : usable
  if (models.length === 0) throw localOnly ? new Error('local_only_no_model') : new AgentError('no_model')
  return models
}

async function isLocal(brain: Brain, model: ModelChoice): Promise<boolean> {
  const { provider } = await resolveModel(brain, model)
  return loopbackProviderHost(URL.parse(provider.baseUrl)?.hostname ?? '')
}
