import type { PDFPageProxy } from 'pdfjs-dist'

import type { ImageContent } from '#contract/attachments/attachment.ts'

import { content, fitted, MAX_EDGE, MAX_PIXELS } from './image.ts'
import { openPdf } from './openPdf.ts'
import { PasswordError } from './passwordError.ts'

const MAX_SCALE = 2

export async function drawPages({ data, pages }: { data: string; pages: number }): Promise<{ images: ImageContent[]; totalPages: number }> {
  const loading = openPdf(data, { assets: 'assets/', maxPixels: MAX_PIXELS })
  const { promise: locked, reject } = Promise.withResolvers<never>()
  loading.onPassword = () => reject(new PasswordError())
  try {
    const pdf = await Promise.race([loading.promise, locked])
    const images: ImageContent[] = []
    for (let number = 1; number <= Math.min(pdf.numPages, pages); number++) images.push(await drawPage(await pdf.getPage(number)))
    return { images, totalPages: pdf.numPages }
  } finally {
    await loading.destroy()
  }
}

async function drawPage(page: PDFPageProxy): Promise<ImageContent> {
  const { width, height } = page.getViewport({ scale: 1 })
  const scale = Math.min(MAX_SCALE, MAX_EDGE / Math.max(width, height))
  const canvas = Object.assign(document.createElement('canvas'), fitted(width, height, scale))
  await page.render({ canvas, viewport: page.getViewport({ scale }) }).promise
  const { promise, resolve, reject } = Promise.withResolvers<Blob>()
  canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('The page was not drawn'))), 'image/png')
  const image = await content(await promise)
  page.cleanup()
  // Else it keeps its memory until somebody collects it.
  canvas.width = canvas.height = 0
  return image
}
