import type { CustomModel, CustomModelCapabilities } from '#contract/providers/customProvider.ts'
import { loadKnownModels, type KnownModel } from '#platform/models/catalogue.ts'

/** Cautious values for a model of which nothing is known. */
export const UNKNOWN_MODEL: CustomModelCapabilities = {
  contextWindow: 32_768,
  maxTokens: 4096,
  input: ['text'],
  reasoning: false,
  thinkingLevels: ['off'],
}

/** What a model can do, as far as its id tells: servers offer known models under ids that hardly differ. */
export async function resolveCapabilities<Model extends Pick<CustomModel, 'id'>>(
  models: readonly Model[],
): Promise<(Model & { capabilities: CustomModelCapabilities })[]> {
  knownByPlainId ??= indexKnownModels()
  const known = await knownByPlainId
  return models.map((model) => {
    const match = known.get(plainId(model.id))
    return { ...model, capabilities: match ? capabilitiesOf(match) : UNKNOWN_MODEL }
  })
}

let knownByPlainId: Promise<ReadonlyMap<string, KnownModel>> | undefined

async function indexKnownModels(): Promise<ReadonlyMap<string, KnownModel>> {
  const index = new Map<string, KnownModel>()
  for (const list of (await loadKnownModels()).values()) {
    // The vendor itself comes before those that resell its models.
    for (const model of list) if (!index.has(plainId(model.id))) index.set(plainId(model.id), model)
  }
  return index
}

/** The model whose id begins most like this one: a vendor's next model can do what its last one could. */
export function closestRelative(id: string, known: readonly KnownModel[]): KnownModel | undefined {
  let closest: KnownModel | undefined
  let longest = 0
  for (const model of known) {
    const length = commonStart(id, model.id)
    if (length > longest || model.id === id) [closest, longest] = [model, model.id === id ? Infinity : length]
  }
  return closest
}

function commonStart(a: string, b: string): number {
  let length = 0
  while (length < a.length && a[length] === b[length]) length++
  return length
}

export const thinkingLevelsOf = (reasoning: boolean): CustomModelCapabilities['thinkingLevels'] =>
  reasoning ? ['off', 'low', 'medium', 'high'] : ['off']

const capabilitiesOf = ({ provider, id, contextWindow, maxTokens, input, reasoning }: KnownModel): CustomModelCapabilities => ({
  contextWindow,
  maxTokens: maxTokens ?? UNKNOWN_MODEL.maxTokens,
  input: [...input],
  reasoning,
  thinkingLevels: thinkingLevelsOf(reasoning),
  inferredFrom: { provider, id },
})

/** Without the vendor in front, a tag or a date behind, and case. */
const plainId = (id: string): string =>
  id.toLowerCase().replace(/^.*\//, '').replace(/:.*$/, '').replace(/-(latest|\d{8}|\d{4}-\d{2}-\d{2})$/, '')
