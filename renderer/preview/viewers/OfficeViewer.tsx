/*
 * Opens an office file into a container and redraws it as page, sheet, zoom or size change. The
 * first effect opens the file, shows the stored place and then publishes `change` through `shown`,
 * by which the other two effects ask for drawing. They share one queue, a signal that ends with
 * the file, and `isMoving`, which keeps scrolling caused by drawing out of the stored place.
 */
import { useEffect, useState } from 'react'

import { isOfficeFormat } from '#contract/preview/kind.ts'

import { fromBase64 } from '../../common/base64.ts'
import { useT } from '../../kit/texts.ts'
import { openOffice, type OfficeView } from './office/officeView.ts'
import { useKeptScroll } from './useKeptScroll.ts'
import type { ViewerProps } from './viewer.ts'
import styles from './Viewers.module.css'

const OPEN_MS = 45_000

/** One document on the screen: whatever is done with it waits for what was asked before. */
interface Shown {
  view: OfficeView
  /** Skips what somebody has asked otherwise since. */
  change: (work: (view: OfficeView) => Promise<void>) => void
}

/** Shows a document, a workbook or slides, drawn here and never changed. */
export function OfficeViewer({ name, file: { kind, data = '' }, page, sheet, zoom, pane }: ViewerProps) {
  const t = useT()
  const { scroller, release, restore, onScroll } = useKeptScroll(pane)
  const [shown, setShown] = useState<Shown>()
  const isBook = kind === 'xlsx'

  useEffect(() => {
    const container = scroller.current
    if (!container || !isOfficeFormat(kind)) return pane.fail()
    const lifetime = new AbortController()
    const { signal } = lifetime
    let isMoving = true
    let view: OfficeView | undefined
    // Aborting first lets this report once: a later error or the timer finds the signal aborted.
    const fail = (): void => {
      if (signal.aborted) return
      lifetime.abort()
      pane.fail()
    }
    const timer = setTimeout(fail, OPEN_MS)
    signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
    const opening = openOffice({
      format: kind, name, container, failed: fail, signal, bytes: fromBase64(data).buffer,
      // The person's own scrolling, and not what brought the sheet here.
      scrolled: (place) => !isMoving && view?.seen().sheet === pane.reading().sheet && pane.update(place),
    })
    let queue = Promise.resolve()
    let latest = 0
    const change: Shown['change'] = (work) => {
      // If three requests come in a row before any has started, 1 and 2 return at the check below
      // and 3 alone is drawn. Work that is already running is finished first.
      const number = ++latest
      queue = queue.then(async () => {
        if (signal.aborted || !view || number !== latest) return
        isMoving = true
        release()
        try {
          await work(view)
          // Overtaken work leaves `isMoving` true; the newer request sets it back after its own
          // drawing.
          if (number !== latest || signal.aborted) return
          restore()
          isMoving = false
        } catch {
          // A failure of overtaken work is dropped, since the newer request draws again.
          if (number === latest) fail()
        }
      })
    }
    const begin = async (): Promise<void> => {
      const opened = await opening
      if (signal.aborted) return
      view = opened
      pane.describe({ total: opened.total, ...(opened.sheets && { sheets: opened.sheets }) })
      await opened.show(pane.reading())
      if (signal.aborted) return
      clearTimeout(timer)
      // The file may have fewer pages by now.
      pane.update(opened.seen())
      restore()
      isMoving = false
      // This lets the other effects run. The next one asks at once for the stored place again, by
      // then through the queue.
      setShown({ view: opened, change })
      pane.ready()
    }
    begin().catch(fail)
    return () => {
      lifetime.abort()
      setShown(undefined)
    }
  }, [name, kind, data, pane, scroller, release, restore])

  useEffect(() => {
    // Page, sheet and zoom serve as triggers; the place itself is read when the work's turn comes,
    // so it is the newest.
    shown?.change((view) => view.show(pane.reading()))
  }, [shown, page, sheet, zoom, pane])

  useEffect(() => {
    let isFirst = true
    const observer = new ResizeObserver(() => {
      // An observer also reports when it begins to observe, which is no change of size.
      if (!isFirst) shown?.change((view) => view.fit(pane.reading()))
      isFirst = false
    })
    if (shown && scroller.current) observer.observe(scroller.current)
    return () => observer.disconnect()
  }, [shown, pane, scroller])
  return (
    <div className={styles['stage']}>
      {!shown && <p role="status" className={styles['loading']}>{t('common.loading')}</p>}
      <div ref={scroller} className={isBook ? styles['book'] : styles['scroller']} onScroll={isBook ? undefined : onScroll} />
    </div>
  )
}
