import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

import { writePrivateFile } from '../base/privateFile.ts'
import { unlessMissing } from '../base/systemError.ts'
import type { ImagePart, KeptMessage, ModelMessage, PicturePart, TextPart } from '../models/message.ts'
import type { AgentModel } from './run.ts'

/** Providers take hardly more in one request. */
export const MAX_SENT = 20
const MAX_SENT_BYTES = 20 * 1024 * 1024

type PictureReader = Pick<AgentModel, 'id' | 'provider' | 'readsImages'>

/** One family of models refuses a whole request, and with it all that follows, for a single GIF. */
export const canRead = ({ id, provider, readsImages }: PictureReader, mediaType: string): boolean =>
  readsImages && !(mediaType === 'image/gif' && (provider.api === 'google-generative-ai' || /gemini/i.test(id)))

/** The pictures of one session, each in a file that is named by the digest of what it holds. */
export class Pictures {
  readonly #folder: string | undefined
  /** Those whose files are yet to be written, or never will be. */
  readonly #unsaved = new Map<string, string>()

  constructor(folder?: string) {
    this.#folder = folder
  }

  /** The message with the names of its pictures, and what puts them into their files. */
  takeFrom(message: KeptMessage): { message: KeptMessage; save?: () => Promise<void> } {
    if ((message.role !== 'user' && message.role !== 'tool') || !message.content.some(({ type }) => type === 'image')) return { message }
    const taken: string[] = []
    const content = message.content.map((part) => {
      if (part.type !== 'image') return part
      const picture = pictureOf(part)
      this.#unsaved.set(picture.name, part.data)
      taken.push(picture.name)
      return picture
    })
    return { message: { ...message, content }, save: () => this.#save(taken) }
  }

  /** The messages as a model gets them: with the latest pictures, and a note in the place of all others. */
  async putInto(messages: readonly KeptMessage[], model: PictureReader): Promise<ModelMessage[]> {
    const all = messages.flatMap((message) => (message.role === 'user' || message.role === 'tool' ? message.content.filter(isImage) : []))
    const sent = new Set(latest(all.filter(({ mediaType }) => canRead(model, mediaType))))
    const load = async (part: TextPart | ImagePart | PicturePart): Promise<TextPart | ImagePart> => {
      if (part.type === 'text') return part
      if (!sent.has(part)) return { type: 'text', text: canRead(model, part.mediaType) ? LEFT_OUT : UNREADABLE }
      return part.type === 'image' ? part : await this.#read(part) ?? { type: 'text', text: LOST }
    }
    return Promise.all(messages.map(async (message) => {
      if (message.role !== 'user' && message.role !== 'tool') return message
      return { ...message, content: await Promise.all(message.content.map(load)) }
    }))
  }

  async #save(names: readonly string[]): Promise<void> {
    if (this.#folder === undefined) return
    for (const name of names) {
      const data = this.#unsaved.get(name)
      if (data === undefined) continue
      await writePrivateFile(join(this.#folder, name), Buffer.from(data, 'base64'))
      this.#unsaved.delete(name)
    }
  }

  async #read({ name, mediaType }: PicturePart): Promise<ImagePart | undefined> {
    const unsaved = this.#unsaved.get(name)
    if (unsaved !== undefined) return { type: 'image', mediaType, data: unsaved }
    if (this.#folder === undefined) return undefined
    const bytes = await unlessMissing(readFile(join(this.#folder, name)))
    return bytes && { type: 'image', mediaType, data: bytes.toString('base64') }
  }
}

const named = new WeakMap<ImagePart, PicturePart>()

/** The same picture has the same name everywhere. */
export function pictureOf(image: ImagePart | PicturePart): PicturePart {
  if (image.type === 'picture') return image
  const known = named.get(image)
  if (known) return known
  const { mediaType, data } = image
  const picture: PicturePart = { type: 'picture', mediaType, name: createHash('sha256').update(data, 'latin1').digest('hex'), size: sizeOf(data) }
  named.set(image, picture)
  return picture
}

const sizeOf = (data: string): number => Buffer.byteLength(data, 'base64')

const LEFT_OUT = '[An earlier picture, no longer shown]'
const UNREADABLE = '[A picture that you can\'t see]'
const LOST = '[A picture that is no longer there]'

const isImage = (part: TextPart | ImagePart | PicturePart): part is ImagePart | PicturePart => part.type !== 'text'

/**
 * The older pictures go many at once and not one with each new picture, as every change in what a model has read already
 * makes it read all that follows anew.
 */
function latest(pictures: readonly (ImagePart | PicturePart)[]): (ImagePart | PicturePart)[] {
  const sizes = pictures.map((picture) => (picture.type === 'picture' ? picture.size : sizeOf(picture.data)))
  const leaveOut = excess(pictures.length, MAX_SENT)
  const leaveOutBytes = excess(sizes.reduce((sum, size) => sum + size, 0), MAX_SENT_BYTES)
  let before = 0
  return pictures.filter((_, index) => {
    const isRecent = index === pictures.length - 1 || (index >= leaveOut && before >= leaveOutBytes)
    before += sizes[index] ?? 0
    return isRecent
  })
}

/** How much of a growing amount has to go for the rest to stay within a limit, in steps of half the limit. */
const excess = (amount: number, limit: number): number => Math.max(0, Math.ceil((amount - limit) / (limit / 2))) * (limit / 2)
