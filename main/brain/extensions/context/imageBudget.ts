import { pictureOf } from '#platform/agent/pictures.ts'
import type { ImagePart, KeptMessage, PicturePart, TextPart } from '#platform/models/message.ts'

import { group as words } from '../../words/group.ts'
import type { GroupImage } from './groupContext.ts'

const MAX_IMAGES = 5
const MAX_IMAGE_BYTES = 20 * 1024 * 1024

/** Which pictures one request of a group's member shows. Whoever asks first gets the room. */
export class ImageBudget {
  readonly #readsImages: boolean
  /** The names of the pictures that the group has now. */
  readonly #fresh: ReadonlySet<string>
  readonly #taken = new Set<string>()
  #count = 0
  #bytes = 0

  constructor(readsImages: boolean, images: readonly GroupImage[]) {
    this.#readsImages = readsImages
    this.#fresh = new Set(images.map(({ image }) => pictureOf(image).name))
  }

  /** The message with a note in the place of each picture that it may not show. */
  message(message: KeptMessage): KeptMessage {
    if (message.role !== 'user' && message.role !== 'tool') return message
    const isResult = message.role === 'tool'
    return { ...message, content: message.content.map((part) => (part.type === 'text' ? part : this.#judge(part, isResult))) }
  }

  /** Those of the group's pictures that there is room for. What becomes visible is added to `visible`. */
  group(images: readonly GroupImage[], visible: Set<string>): GroupImage[] {
    if (!this.#readsImages) return []
    return images.filter(({ image, attachmentId }) => {
      if (visible.has(attachmentId)) return false
      const picture = pictureOf(image)
      const isRepeated = this.#taken.has(picture.name)
      if (!isRepeated && !this.#fits(picture)) return false
      visible.add(attachmentId)
      if (!isRepeated) this.#take(picture)
      return !isRepeated
    })
  }

  /** Counts what earlier requests of the run placed, so that it stays where it is. */
  account(images: readonly (ImagePart | PicturePart)[]): void {
    for (const part of images) this.#take(pictureOf(part))
  }

  #judge(part: ImagePart | PicturePart, isResult: boolean): ImagePart | PicturePart | TextPart {
    const picture = pictureOf(part)
    if (!isResult && !this.#fresh.has(picture.name)) return note(words.imageNotLoaded)
    if (this.#readsImages && this.#taken.has(picture.name)) return note(words.imageRepeated)
    if (!this.#readsImages || !this.#fits(picture)) return note(words.imageOmitted)
    this.#take(picture)
    return part
  }

  #fits({ size }: PicturePart): boolean {
    return this.#count < MAX_IMAGES && this.#bytes + size <= MAX_IMAGE_BYTES
  }

  #take({ name, size }: PicturePart): void {
    this.#taken.add(name)
    this.#count++
    this.#bytes += size
  }
}

const note = (text: string): TextPart => ({ type: 'text', text })
