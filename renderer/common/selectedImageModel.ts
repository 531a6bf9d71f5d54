/*
 * Asks the brain for one available image model, passing the saved choice along, and returns it
 * only if it is that choice.
 */
import type { ImageModelMethods } from '#contract/images/methods.ts'
import { canonicalImageModelId, type ImageModelInfo } from '#contract/images/model.ts'
import type { ModelPreference } from '#contract/providers/modelReference.ts'

import type { Caller } from './caller.ts'

/** The catalogue's entry for the image model that a Bot has chosen. */
export async function selectedImageModel(
  peer: Caller<typeof ImageModelMethods>,
  selected: ModelPreference,
  signal: AbortSignal,
): Promise<ImageModelInfo | undefined> {
  const models = await peer.call('models.images', { availableOnly: true, selected, limit: 1 })
  signal.throwIfAborted()
  const { provider } = selected
  // A choice may be saved under a former id, which would equal no entry if it were compared as it
  // stands.
  const id = canonicalImageModelId(provider, selected.id)
  return models.find((model) => model.provider === provider && model.id === id)
}
