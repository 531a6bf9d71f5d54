/*
 * Turns a sent file into text or picture parts for a model. `read` picks the way: pictures go
 * through `readImage`, PDFs through `readPdf`, office files and plain text through `written`, and
 * of anything else the model learns only the name and path. Whether the model sees images is asked
 * only where a picture would be sent. Conversions of PDFs and pictures share one queue, and
 * `sentPercent` appears when a part of the content was left out.
 */
import type { ImageContent } from '#contract/attachments/attachment.ts'
import { IMAGE_MIMES } from '#contract/attachments/fileTypes.ts'
import { MAX_MODEL_TEXT } from '#contract/attachments/limits.ts'
import { isOfficeFormat, previewKind } from '#contract/preview/kind.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import type { ImagePart, TextPart } from '#platform/models/message.ts'

import { defineService } from '../../brain.ts'
import { messages as words } from '../../words/messages.ts'
import { services as officeOf } from '../office/index.ts'

export interface SentFile {
  readonly kind: 'image' | 'file'
  readonly name: string
  readonly mimeType: string
  readonly bytes: Buffer
  /** Where it will lie. */
  readonly path: string
}

/** A file as models get it, and how much of its text that is when it isn't all. */
export interface ModelContent {
  readonly parts: readonly (ImagePart | TextPart)[]
  readonly sentPercent?: number
}

/** Model services refuse larger pictures. */
const MAX_IMAGE_BYTES = 3.5 * 1024 * 1024
const MAX_PAGES = 10
/** A scan may carry as much as a stamp or the numbers of its pages. */
const MIN_PAGE_TEXT = 20

/** Makes something that models can read out of the files that people send. */
export const services = defineService((brain) => {
  /** The owner converts one file at a time and refuses more. */
  const inOrder = createSerialQueue()
  const { attachments: converter } = brain.host

  async function readPdf({ name, bytes }: SentFile, seesImages: () => Promise<boolean>): Promise<ModelContent> {
    const data = bytes.toString('base64')
    // This pass is for the text and the number of pages, so it asks for one page only; its picture
    // isn't used.
    const { text, textPercent, totalPages } = await inOrder(() => converter.pdf({ data, pages: 1 }))
    // The bar grows with the length: 10 pages with 150 characters in all stay below 200 and count
    // as a scan.
    const isScan = text.length < MIN_PAGE_TEXT * totalPages
    if (!isScan) return written(name, text, textPercent)
    if (!await seesImages()) {
      // Little text is better than none for a model without eyes; only a scan without any text is
      // refused.
      if (text) return written(name, text, textPercent)
      throw new RpcError(RpcErrorCodes.scannedPdfUnsupported, 'scanned_pdf_unsupported')
    }
    const { images } = await inOrder(() => converter.pdf({ data, pages: MAX_PAGES }))
    // 10 pictures of 40 pages give a `sentPercent` of 25. It is left out when all pages were sent.
    return {
      parts: [{ type: 'text', text: words.pages(name, images.length, totalPages) }, ...images.map(imagePart)],
      ...(images.length < totalPages && { sentPercent: Math.floor((100 * images.length) / totalPages) }),
    }
  }

  async function readImage({ mimeType, bytes }: SentFile, seesImages: () => Promise<boolean>): Promise<ModelContent> {
    if (!await seesImages()) throw new RpcError(RpcErrorCodes.imageUnsupported, 'image_unsupported')
    const data = bytes.toString('base64')
    const known = IMAGE_MIMES.find((type) => type === mimeType)
    // Only types in `IMAGE_MIMES` can be given to the converter, so a picture of another type goes
    // out as it came, like one of up to 3,670,016 bytes.
    if (!known || bytes.length <= MAX_IMAGE_BYTES) return { parts: [{ type: 'image', mediaType: mimeType, data }] }
    const { image } = await inOrder(() => converter.image({ type: 'image', mimeType: known, data }))
    // The media type is taken from the converted picture, which needn't have the type of the file.
    return { parts: [imagePart(image)] }
  }

  return {
    async read(file: SentFile, seesImages: () => Promise<boolean>): Promise<ModelContent> {
      const { kind, name, mimeType, bytes, path } = file
      // `kind` decides before the type does: an SVG sent as a file falls through to `isText` and
      // is read as its source.
      if (kind === 'image') return readImage(file, seesImages)
      if (mimeType === 'application/pdf') return readPdf(file, seesImages)
      const format = previewKind(name)
      if (format && isOfficeFormat(format)) {
        // Whatever goes wrong in there reaches the caller as the same conversion error.
        const text = await officeOf(brain).text(format, bytes).catch(() => {
          throw new RpcError(RpcErrorCodes.attachmentConversion, 'attachment_conversion')
        })
        return written(name, text)
      }
      return isText(mimeType) ? written(name, bytes.toString('utf8')) : { parts: [{ type: 'text', text: words.unseen(name, path) }] }
    },
  }
})

/** `percent` tells how much of the whole text this is. */
function written(name: string, text: string, percent = 100): ModelContent {
  const sent = text.slice(0, MAX_MODEL_TEXT)
  // Text can be shortened twice, by the converter before and by the limit here; either counts as
  // cut.
  const isCut = sent.length < text.length || percent < 100
  // Both cuts multiply: if the converter gave 50 percent and half of that fits, 25 is reported.
  // Empty text keeps `percent`, since 0 / 0 would give NaN.
  const sentPercent = text.length === 0 ? percent : Math.floor((percent * sent.length) / text.length)
  return { parts: [{ type: 'text', text: words.file(name, sent, isCut) }], ...(isCut && { sentPercent }) }
}

const imagePart = ({ data, mimeType }: ImageContent): ImagePart => ({ type: 'image', mediaType: mimeType, data })

const isText = (mimeType: string): boolean =>
  mimeType.startsWith('text/') || ['application/json', 'application/yaml', 'application/xml', 'image/svg+xml'].includes(mimeType)
