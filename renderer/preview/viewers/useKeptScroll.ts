import { useMemo, useRef } from 'react'

import type { ViewerPane } from './viewer.ts'

/** Keeps where a scroller is, and brings it back there once it has its content: before that it would only lose its place. */
export function useKeptScroll({ reading, update }: ViewerPane) {
  const scroller = useRef<HTMLDivElement>(null)
  return useMemo(() => {
    let isKept = false
    return {
      scroller,
      /** The content changes its size, which moves the scroller by itself. */
      release: () => void (isKept = false),
      restore: () => {
        const { x, y } = reading()
        scroller.current?.scrollTo({ left: x, top: y, behavior: 'instant' })
        isKept = true
      },
      onScroll: () => {
        if (isKept && scroller.current) update({ x: scroller.current.scrollLeft, y: scroller.current.scrollTop })
      },
    }
  }, [reading, update])
}
