import type { OfficeFormat } from '#contract/preview/kind.ts'

import type { PreviewReading } from '../../openFiles.ts'

/** What part of a document is seen. */
export type Part = Pick<PreviewReading, 'page' | 'sheet' | 'zoom' | 'x' | 'y'>

/** A document that is drawn. */
export interface OfficeView {
  /** Pages or slides; none of a workbook. */
  readonly total: number
  readonly sheets?: readonly string[]
  /** Which page or sheet is seen, after what was asked for last. */
  readonly seen: () => Partial<Pick<PreviewReading, 'page' | 'sheet'>>
  readonly show: (part: Part) => Promise<void>
  /** The room for it has changed. */
  readonly fit: (part: Part) => Promise<void>
}

export interface OfficeRequest {
  readonly format: OfficeFormat
  readonly bytes: ArrayBuffer
  /** Scrolls with all but workbooks, which scroll by themselves. */
  readonly container: HTMLElement
  readonly name: string
  readonly scrolled: (place: Pick<PreviewReading, 'x' | 'y'>) => void
  readonly failed: () => void
  /** Ends the view, and takes all that it holds. */
  readonly signal: AbortSignal
}

const MIB = 1024 * 1024

/** No document may take more than this, nor fetch anything or lead anywhere. */
const limits = {
  cjkFallback: 'sc',
  enableHyperlinks: false,
  workerTimeoutMs: 30_000,
  resourceLimits: { maxArchiveEntryBytes: 8 * MIB, maxTotalInflatedBytes: 64 * MIB, maxArchiveEntries: 2000 },
  zoomMin: 0.1,
  zoomMax: 2,
} as const

const sheetLimits = { maxRows: 100_000, maxCells: 250_000, maxOwnedUtf8Bytes: 16 * MIB, maxJsonBytes: 32 * MIB }

/** Draws a document. What knows its format is loaded with the first one. */
export function openOffice(request: OfficeRequest): Promise<OfficeView> {
  const canvas = document.createElement('canvas')
  canvas.role = 'img'
  canvas.ariaLabel = request.name
  const place = document.createElement('div')
  place.append(canvas)
  request.container.append(place)
  request.signal.addEventListener('abort', () => {
    // Else it keeps its memory until somebody collects it.
    canvas.width = canvas.height = 0
    place.remove()
  }, { once: true })
  return openers[request.format](request, canvas)
}

type Opener = (request: OfficeRequest, canvas: HTMLCanvasElement) => Promise<OfficeView>

const openers: Record<OfficeFormat, Opener> = {
  async xlsx({ bytes, scrolled, failed, signal }, canvas) {
    const { XlsxSheetViewer } = await import('@silurus/ooxml/xlsx')
    signal.throwIfAborted()
    const viewer = new XlsxSheetViewer(canvas, { ...limits, xlsxWorksheetLimits: sheetLimits, onViewportChange: ({ x, y }) => scrolled({ x, y }), onError: failed })
    const show = async ({ sheet, zoom, x, y }: Part): Promise<void> => {
      const index = clamp(sheet, viewer.sheetCount)
      if (viewer.sheetIndex !== index) await viewer.goToSheet(index)
      viewer.setScale(zoom)
      await viewer.setViewportOffset({ x, y })
    }
    signal.addEventListener('abort', () => viewer.destroy(), { once: true })
    await viewer.load(bytes)
    return { total: 0, sheets: viewer.sheetNames, seen: () => ({ sheet: viewer.sheetIndex }), show, fit: () => viewer.relayout() }
  },

  async docx({ bytes, container, failed, signal }, canvas) {
    const { DocxViewer } = await import('@silurus/ooxml/docx')
    signal.throwIfAborted()
    const viewer = new DocxViewer(canvas, { ...limits, container, mode: 'worker', onError: failed })
    return pages(viewer, bytes, signal, {
      count: () => viewer.pageCount,
      current: () => viewer.currentPage,
      turnTo: (page) => viewer.goToPage(page),
    })
  },

  async pptx({ bytes, failed, signal }, canvas) {
    const { PptxViewer } = await import('@silurus/ooxml/pptx')
    signal.throwIfAborted()
    const viewer = new PptxViewer(canvas, { ...limits, mode: 'worker', onError: failed })
    return pages(viewer, bytes, signal, {
      count: () => viewer.slideCount,
      current: () => viewer.slideIndex,
      turnTo: (slide) => viewer.goToSlide(slide),
    })
  },
}

interface PagedViewer {
  load: (bytes: ArrayBuffer) => Promise<void>
  fitWidth: () => Promise<void>
  getScale: () => number
  setScale: (scale: number) => Promise<void>
  destroy: () => void
}

interface Paging {
  count: () => number
  current: () => number
  turnTo: (index: number) => Promise<void>
}

async function pages(viewer: PagedViewer, bytes: ArrayBuffer, signal: AbortSignal, { count, current, turnTo }: Paging): Promise<OfficeView> {
  signal.addEventListener('abort', () => viewer.destroy(), { once: true })
  await viewer.load(bytes)
  /** At which a page is as wide as the room for it. */
  let base: number | undefined
  const fit = async ({ zoom }: Part): Promise<void> => {
    await viewer.fitWidth()
    base = viewer.getScale()
    await viewer.setScale(base * zoom)
  }
  const show = async (part: Part): Promise<void> => {
    const index = clamp(part.page, count())
    if (current() !== index) await turnTo(index)
    if (base === undefined) await fit(part)
    else await viewer.setScale(base * part.zoom)
  }
  return { total: count(), seen: () => ({ page: current() }), show, fit }
}

const clamp = (index: number, count: number): number => Math.max(0, Math.min(index, count - 1))
