import { useLayoutEffect, useRef, useState } from 'react'

import { useT } from '../kit/texts.ts'
import styles from './FoldedText.module.css'

/** A text that may be long: its first lines, and the rest at a press. */
export function FoldedText({ text, lines = 3 }: { text: string; lines?: number }) {
  const t = useT()
  const box = useRef<HTMLSpanElement>(null)
  const [isCut, setCut] = useState(false)
  const [isOpen, setOpen] = useState(false)
  useLayoutEffect(() => {
    const { current } = box
    // While it is open, nothing is cut, and the way back has to stay.
    if (!current || isOpen) return
    const measure = (): void => setCut(current.scrollHeight > current.clientHeight + 1)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(current)
    return () => observer.disconnect()
  }, [text, isOpen])
  return (
    <span className={styles['folded']}>
      <span ref={box} className={isOpen ? undefined : styles['cut']} style={{ WebkitLineClamp: lines }}>{text}</span>
      {(isCut || isOpen) && (
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>{t(isOpen ? 'execution.collapseStep' : 'execution.expandStep')}</button>
      )}
    </span>
  )
}
