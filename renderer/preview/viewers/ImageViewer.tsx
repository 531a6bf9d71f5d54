/*
 * Shows base64 data as an `img` inside a scroller, with a width that follows the zoom. The load
 * event decides the rest: it brings the scroll place back, then reports the picture as ready or,
 * if it has too many pixels, as failed.
 */
import type { SyntheticEvent } from 'react'

import { extensionOf } from '#contract/attachments/fileTypes.ts'

import { useKeptScroll } from './useKeptScroll.ts'
import type { ViewerProps } from './viewer.ts'
import styles from './Viewers.module.css'

/** A larger one would take more memory than it is worth. */
const MAX_PIXELS = 40_000_000

/**
 * In percent of the scroller at a zoom of 1; a zoom of 1.5 gives 135%.
 */
const PART_OF_WIDTH = 90

/** Shows a picture. A drawing runs no scripts here and fetches nothing. */
export function ImageViewer({ name, file: { kind, data = '' }, zoom, pane }: ViewerProps) {
  const { scroller, restore, onScroll } = useKeptScroll(pane)
  const load = ({ currentTarget: { naturalWidth, naturalHeight } }: SyntheticEvent<HTMLImageElement>): void => {
    restore()
    // 8000 by 5000 is exactly the limit and passes.
    if (naturalWidth * naturalHeight > MAX_PIXELS) pane.fail()
    else pane.ready()
  }
  return (
    <div ref={scroller} className={styles['scroller']} onScroll={onScroll}>
      <img
        src={`data:${imageType(name, kind)};base64,${data}`}
        alt={name}
        style={{ width: `${Math.round(zoom * PART_OF_WIDTH)}%` }}
        className={styles['picture']}
        onLoad={load}
        onError={pane.fail}
      />
    </div>
  )
}

function imageType(name: string, kind: string): string {
  const extension = extensionOf(name)
  if (kind === 'svg') return 'image/svg+xml'
  // The image type is called `jpeg`, whichever way the file name spells it.
  return `image/${extension === 'jpg' ? 'jpeg' : extension}`
}
