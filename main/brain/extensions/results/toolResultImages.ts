import { canRead } from '#platform/agent/pictures.ts'
import type { AgentModel } from '#platform/agent/run.ts'
import type { ImagePart, TextPart } from '#platform/models/message.ts'

import { results } from '../../words/results.ts'
import { gifToPng } from './gifToPng.ts'

const MAX_IMAGES = 5
const MAX_BYTES = 20 * 1024 * 1024
const FORMATS = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']
/** For all conversions of one result. */
const CONVERSION_MS = 10_000

/** The pictures of one result as the model can take them, with a note in the place of each other; of many, the first ones. */
export async function toolResultImages(images: readonly ImagePart[], model: Pick<AgentModel, 'id' | 'readsImages' | 'provider'>, signal: AbortSignal): Promise<(ImagePart | TextPart)[]> {
  const deadline = AbortSignal.timeout(CONVERSION_MS)
  const shown: (ImagePart | TextPart)[] = []
  let bytes = 0
  for (const image of images.slice(0, MAX_IMAGES)) {
    signal.throwIfAborted()
    const part = await readable(image)
    const size = part.type === 'image' ? Buffer.byteLength(part.data, 'base64') : 0
    const hasRoom = bytes + size <= MAX_BYTES
    if (hasRoom) bytes += size
    shown.push(hasRoom ? part : note(results.tooManyImages))
  }
  return shown

  async function readable(image: ImagePart): Promise<ImagePart | TextPart> {
    if (!FORMATS.includes(image.mediaType)) return note(results.unknownFormat)
    if (!model.readsImages) return note(results.noImages)
    return canRead(model, image.mediaType) ? image : (await gifToPng(image, signal, deadline)) ?? note(results.unknownFormat)
  }
}

const note = (text: string): TextPart => ({ type: 'text', text })
