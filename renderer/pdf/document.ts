import { getDocument, GlobalWorkerOptions, type PDFPageProxy } from 'pdfjs-dist'

import type { ImageContent } from '#contract/attachments/attachment.ts'

import { fromBase64 } from '../common/base64.ts'
import { content, fitted, MAX_EDGE, MAX_PIXELS } from './image.ts'
import { PasswordError } from './passwordError.ts'

/** What the library loads by itself; the build puts it beside this page. */
const asset = (path: string): string => new URL(`assets/${path}`, document.baseURI).href

GlobalWorkerOptions.workerSrc = asset('pdf.worker.min.mjs')

const MAX_SCALE = 2
const BYTES_PER_PIXEL = 4

export async function drawPages({ data, pages }: { data: string; pages: number }): Promise<{ images: ImageContent[]; totalPages: number }> {
  const loading = getDocument({
    data: fromBase64(data),
    cMapUrl: asset('cmaps/'),
    standardFontDataUrl: asset('standard_fonts/'),
    wasmUrl: asset('decoders/'),
    // Scanned pages are decoded by scripts: this page may run no other code.
    useWasm: false,
    useWorkerFetch: true,
    verbosity: 0,
    stopAtErrors: true,
    maxImageSize: MAX_PIXELS,
    canvasMaxAreaInBytes: MAX_PIXELS * BYTES_PER_PIXEL,
  })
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
