import { type RefObject, useEffect, useState } from 'react'

const MIN_WIDTH = 100

/** How wide an element is inside, once that is known. */
export function useWidth(element: RefObject<Element | null>): number | undefined {
  const [width, setWidth] = useState<number>()
  useEffect(() => {
    const observer = new ResizeObserver(() => element.current && setWidth(Math.max(MIN_WIDTH, element.current.clientWidth)))
    if (element.current) observer.observe(element.current)
    return () => observer.disconnect()
  }, [element])
  return width
}
