import { getDocument, GlobalWorkerOptions, type PDFDocumentLoadingTask } from 'pdfjs-dist'
// Its address is what the build gives, and not what the file itself exports.
// eslint-disable-next-line import/default
import workerAddress from 'pdfjs-dist/build/pdf.worker.min.mjs?url'

import { fromBase64 } from '../common/base64.ts'

GlobalWorkerOptions.workerSrc = workerAddress

const BYTES_PER_PIXEL = 4

export interface PdfSettings {
  /** Where, from the page on, what the library loads by itself lies. */
  assets: string
  /** Of an image in it, and of what is drawn. */
  maxPixels: number
  /** The same for memory, where that is another limit. */
  maxCanvasBytes?: number
}

/** Begins to read a document. Whoever does also destroys what this gives. */
export function openPdf(data: string, { assets, maxPixels, maxCanvasBytes = maxPixels * BYTES_PER_PIXEL }: PdfSettings): PDFDocumentLoadingTask {
  const asset = (path: string): string => new URL(`${assets}${path}/`, document.baseURI).href
  return getDocument({
    data: fromBase64(data),
    cMapUrl: asset('cmaps'),
    standardFontDataUrl: asset('standard_fonts'),
    wasmUrl: asset('decoders'),
    // Scanned pages are decoded by scripts: not every page may run other code.
    useWasm: false,
    useWorkerFetch: true,
    verbosity: 0,
    stopAtErrors: true,
    maxImageSize: maxPixels,
    canvasMaxAreaInBytes: maxCanvasBytes,
  })
}
