import type { ModelInfo } from '#contract/providers/model.ts'
import type { DefaultModel, ModelPreference } from '#contract/providers/modelReference.ts'

import type { BrainPeer } from '../base/rpc.ts'

/** Models to choose from. `prepare` makes the chosen one usable. */
export interface ModelOffer {
  models: readonly { id: string; name: string }[]
  prepare: (brain: BrainPeer, id: string) => Promise<ModelPreference>
}

/** The latest and most capable first: a catalogue's own order says nothing. */
export function byPromise(a: ModelInfo, b: ModelInfo): number {
  return Number(b.reasoning) - Number(a.reasoning) || versionOf(b.name) - versionOf(a.name) || a.name.localeCompare(b.name, 'en', { numeric: true })
}

/** Numbers of 20 and more are dates and sizes. */
const versionOf = (name: string): number => Math.max(0, ...(name.match(/\d+(\.\d+)?/g) ?? []).map(Number).filter((number) => number < 20))

/** Makes the model the main Bot's, and that of all Bots to come. */
export async function makeDefault(peer: BrainPeer, chosen: ModelPreference): Promise<DefaultModel> {
  const available = await peer.call('models.list', { availableOnly: true })
  const model = available.find(({ provider, id }) => provider === chosen.provider && id === chosen.id)
  const levels = model?.thinkingLevels ?? ['medium']
  const thinkingLevel = model?.reasoning ? (levels.find((level) => level === 'medium') ?? levels[0] ?? 'off') : 'off'
  const defaultModel: DefaultModel = { ...chosen, thinkingLevel, thinkingPreference: null }
  await peer.call('settings.set', { defaultModel, initializeMainBot: true })
  return defaultModel
}
