/*
 * Draws one page of a PDF onto a canvas, fitted to the width of the pane. One effect opens the
 * document within a time limit; another draws when document, page, zoom or width change and aborts
 * the drawing before it; a third frees the canvases on unmount. A finished canvas replaces the old
 * one, and only then is the scroll place restored.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useRef, useState } from 'react'

import { openPdf } from '../../pdf/openPdf.ts'
import { useKeptScroll } from './useKeptScroll.ts'
import { useWidth } from './useWidth.ts'
import type { ViewerProps } from './viewer.ts'
import styles from './Viewers.module.css'

const OPEN_MS = 30_000
const MAX_IMAGE_PIXELS = 40_000_000
const MAX_CANVAS_BYTES = 40_000_000
const MAX_PAGE_PIXELS = 16_000_000
const MAX_SCALE = 3
/**
 * Taken off the measured width: 832 leaves 800 for the page.
 */
const MARGINS = 32

/** Shows one page of a document. */
export function PdfViewer({ name, file: { data = '' }, page, zoom, pane }: ViewerProps) {
  const { scroller, restore, release, onScroll } = useKeptScroll(pane)
  const paper = useRef<HTMLDivElement>(null)
  const width = useWidth(scroller)
  const [pdf, setPdf] = useState<PDFDocumentProxy>()

  useEffect(() => {
    const loading = openPdf(data, { assets: 'pdf/assets/', maxPixels: MAX_IMAGE_PIXELS, maxCanvasBytes: MAX_CANVAS_BYTES })
    let isOver = false
    // Both failure and clean-up come through here, and the flag lets the document be destroyed
    // once.
    const end = (): void => {
      if (isOver) return
      isOver = true
      clearTimeout(timer)
      void loading.destroy()
    }
    const fail = (): void => {
      if (isOver) return
      end()
      pane.fail()
    }
    const timer = setTimeout(fail, OPEN_MS)
    // Nobody is asked for a password, so a file that needs one counts as failed.
    loading.onPassword = fail
    loading.promise.then((opened) => {
      if (isOver) return
      clearTimeout(timer)
      setPdf(opened)
      pane.describe({ total: opened.numPages })
    }, fail)
    return () => {
      end()
      setPdf(undefined)
    }
  }, [data, pane])

  useEffect(() => {
    if (!pdf || width === undefined) return
    const drawing = new AbortController()
    const { signal } = drawing
    release()
    // `page` counts from 0 and PDF.js from 1. A kept page of 9 in a document of 4 pages gives 4.
    drawPage(pdf, { number: Math.min(page + 1, pdf.numPages), width: width - MARGINS, zoom, signal }).then(
      (canvas) => {
        // Rendering can finish although the next drawing has begun; this canvas is then freed
        // without being shown.
        if (signal.aborted) return discard(canvas)
        canvas.role = 'img'
        canvas.ariaLabel = name
        // The last one is seen until now, so that nothing flickers.
        paper.current?.querySelectorAll('canvas').forEach(discard)
        paper.current?.replaceChildren(canvas)
        restore()
        pane.ready()
      },
      () => !signal.aborted && pane.fail(),
    )
    return () => drawing.abort()
  }, [pdf, page, zoom, width, name, pane, release, restore])

  useEffect(() => {
    // Taken now, because React has already cleared the ref when the clean-up runs on unmount.
    const { current } = paper
    return () => current?.querySelectorAll('canvas').forEach(discard)
  }, [])
  return (
    <div ref={scroller} className={styles['scroller']} onScroll={onScroll}>
      <div ref={paper} className={styles['paper']} />
    </div>
  )
}

interface Drawing {
  number: number
  /** What the page fills at a zoom of 1. */
  width: number
  zoom: number
  signal: AbortSignal
}

async function drawPage(pdf: PDFDocumentProxy, { number, width, zoom, signal }: Drawing): Promise<HTMLCanvasElement> {
  const page = await pdf.getPage(number)
  signal.throwIfAborted()
  const natural = page.getViewport({ scale: 1 })
  // A page 600 wide with 900 to fill has a scale of 1.5; a zoom of 3 would make it 4.5 and is held
  // at 3.
  const scale = Math.min(MAX_SCALE, (width / natural.width) * zoom)
  const size = { width: Math.ceil(natural.width * scale), height: Math.ceil(natural.height * scale) }
  // Counted before the screen's density, which has to fit into what is left of the limit: 2000 by
  // 2000 leaves room for a density of 2, even on a screen with 3.
  const pixels = size.width * size.height
  if (pixels > MAX_PAGE_PIXELS) throw new Error('The page is too large')
  // A sharp screen has more than one pixel for each of these.
  const density = Math.max(1, Math.min(window.devicePixelRatio, Math.sqrt(MAX_PAGE_PIXELS / pixels)))
  const canvas = document.createElement('canvas')
  // Rounded down, so that the canvas can't pass the pixel limit.
  canvas.width = Math.floor(size.width * density)
  canvas.height = Math.floor(size.height * density)
  // The style keeps the size without the density, so the extra pixels sharpen the page and don't
  // enlarge it.
  canvas.style.width = `${size.width}px`
  canvas.style.height = `${size.height}px`
  const task = page.render({ canvas, viewport: page.getViewport({ scale: scale * density }) })
  // Cancelling rejects the task's promise; the canvas is then freed in `catch`, and the caller
  // ignores the error because the signal is aborted.
  const cancel = (): void => task.cancel()
  signal.addEventListener('abort', cancel, { once: true })
  try {
    await task.promise
    return canvas
  } catch (error) {
    discard(canvas)
    throw error
  } finally {
    signal.removeEventListener('abort', cancel)
    page.cleanup()
  }
}

/** Else it keeps its memory until somebody collects it. */
function discard(canvas: HTMLCanvasElement): void {
  // This also blanks the canvas, so it must be one that is no longer needed on the screen.
  canvas.width = canvas.height = 0
}
