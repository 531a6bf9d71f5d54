/*
 * Turns a PDF into pictures of its first pages and the text of as many pages as a model reads.
 * readPdf opens the document, draws one page after another, then reads the text, and destroys the
 * loading task however that ends.
 */
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'

import type { ImageContent } from '#contract/attachments/attachment.ts'
import { MAX_MODEL_TEXT } from '#contract/attachments/limits.ts'
import type { ConversionResults } from '#contract/host/conversion.ts'

import { content, fitted, MAX_EDGE, MAX_PIXELS } from './image.ts'
import { openPdf } from './openPdf.ts'
import { PasswordError } from './passwordError.ts'

const MAX_SCALE = 2

export async function readPdf({ data, pages }: { data: string; pages: number }): Promise<ConversionResults['pdf']> {
  const loading = openPdf(data, { assets: 'assets/', maxPixels: MAX_PIXELS })
  const { promise: locked, reject } = Promise.withResolvers<never>()
  // The library would wait for a password, so the race below is lost to this rejection instead.
  loading.onPassword = () => reject(new PasswordError())
  try {
    const pdf = await Promise.race([loading.promise, locked])
    const images: ImageContent[] = []
    for (let number = 1; number <= Math.min(pdf.numPages, pages); number++) images.push(await drawPage(await pdf.getPage(number)))
    return { images, totalPages: pdf.numPages, ...(await readText(pdf)) }
  } finally {
    await loading.destroy()
  }
}

/** What is written on the pages, as far as a model reads; a scanned page has nothing of it. */
async function readText(pdf: PDFDocumentProxy): Promise<{ text: string; textPercent: number }> {
  let text = ''
  let pages = 0
  while (pages < pdf.numPages && text.length < MAX_MODEL_TEXT) {
    const page = await pdf.getPage(++pages)
    const { items } = await page.getTextContent()
    text += `${items.map((item) => ('str' in item ? `${item.str}${item.hasEOL ? '\n' : ''}` : '')).join('')}\n\n`
    page.cleanup()
  }
  // Multiplies the share of the text that is kept by the share of pages read. With 4 of 10 pages
  // read and text twice the limit, that is 0.5 × 0.4, so 20 percent.
  const share = Math.min(1, MAX_MODEL_TEXT / text.length) * (pages / pdf.numPages)
  return { text: text.slice(0, MAX_MODEL_TEXT).trim(), textPercent: Math.floor(100 * share) }
}

async function drawPage(page: PDFPageProxy): Promise<ImageContent> {
  const { width, height } = page.getViewport({ scale: 1 })
  // A page of 595 by 842 is scaled by about 1.9 to 1131 by 1600; one of 400 by 300 stops at twice
  // its size.
  const scale = Math.min(MAX_SCALE, MAX_EDGE / Math.max(width, height))
  const canvas = Object.assign(document.createElement('canvas'), fitted(width, height, scale))
  await page.render({ canvas, viewport: page.getViewport({ scale }) }).promise
  const { promise, resolve, reject } = Promise.withResolvers<Blob>()
  canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('The page was not drawn'))), 'image/png')
  // The picture must be encoded before the canvas is emptied below.
  const image = await content(await promise)
  page.cleanup()
  // Else it keeps its memory until somebody collects it.
  canvas.width = canvas.height = 0
  return image
}
