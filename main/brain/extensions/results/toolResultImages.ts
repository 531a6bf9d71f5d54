import { canRead } from '#platform/agent/pictures.ts'
import type { AgentModel } from '#platform/agent/run.ts'
import type { ImagePart, TextPart } from '#platform/models/message.ts'

import { results } from '../../words/results.ts'

const MAX_IMAGES = 5
const MAX_BYTES = 20 * 1024 * 1024
const FORMATS = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']

/** The pictures of one result as the model can take them, with a note in the place of each other; of many, the first ones. */
export function toolResultImages(images: readonly ImagePart[], model: Pick<AgentModel, 'id' | 'readsImages' | 'provider'>): (ImagePart | TextPart)[] {
  let bytes = 0
  return images.slice(0, MAX_IMAGES).map((image) => {
    if (!FORMATS.includes(image.mediaType)) return note(results.unknownFormat)
    if (!model.readsImages) return note(results.noImages)
    if (!canRead(model, image.mediaType)) return note(results.unknownFormat)
    const size = Buffer.byteLength(image.data, 'base64')
    if (bytes + size > MAX_BYTES) return note(results.tooManyImages)
    bytes += size
    return image
  })
}

const note = (text: string): TextPart => ({ type: 'text', text })
