import { type RefObject, useEffect, useEffectEvent, useState } from 'react'

const carriesFiles = ({ dataTransfer }: DragEvent): boolean =>
  dataTransfer !== null && (dataTransfer.types.includes('Files') || dataTransfer.files.length > 0)

/**
 * Takes files that are dropped anywhere on the screen around the composer, and tells where that is while some are dragged. A
 * file dropped elsewhere does nothing, in place of opening in the window.
 */
export function useAttachmentDrop(composer: RefObject<HTMLElement | null>, add: (files: Iterable<File>) => void): DOMRect | undefined {
  const [target, setTarget] = useState<DOMRect>()
  const take = useEffectEvent(add)
  useEffect(() => {
    const listeners = new AbortController()
    const options = { capture: true, signal: listeners.signal }
    let depth = 0
    const screen = (): Element | null | undefined => composer.current?.closest('main')
    const isOverScreen = (event: DragEvent): boolean => event.target instanceof Node && screen()?.contains(event.target) === true
    const enter = (least: number): void => {
      depth = Math.max(depth, least)
      setTarget((known) => known ?? screen()?.getBoundingClientRect())
    }
    const reset = (): void => {
      depth = 0
      setTarget(undefined)
    }
    window.addEventListener('dragenter', (event) => {
      if (!carriesFiles(event)) return
      event.preventDefault()
      enter(depth + 1)
    }, options)
    window.addEventListener('dragover', (event) => {
      if (!carriesFiles(event)) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = isOverScreen(event) ? 'copy' : 'none'
      enter(1)
    }, options)
    window.addEventListener('dragleave', (event) => {
      // The browser tells no pair of events for every element on the way out of the window.
      const { clientX: x, clientY: y, relatedTarget } = event
      const isOutside = relatedTarget === null && (x <= 0 || y <= 0 || x >= window.innerWidth || y >= window.innerHeight)
      if (isOutside || --depth <= 0) reset()
    }, options)
    window.addEventListener('drop', (event) => {
      reset()
      if (!carriesFiles(event)) return
      event.preventDefault()
      if (event.dataTransfer && isOverScreen(event)) take(event.dataTransfer.files)
    }, options)
    window.addEventListener('dragend', reset, options)
    window.addEventListener('blur', ({ target: left }) => left === window && reset(), options)
    return () => listeners.abort()
  }, [composer])
  return target
}
