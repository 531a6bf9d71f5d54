import { type CSSProperties, type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from 'react'

import styles from './SplitPane.module.css'

export interface SplitPaneProps {
  /** What the edge moves, such as "Width of the files". */
  label: string
  children: ReactNode
  /** Stands at the end of the line; without it the rest has all the room. */
  pane?: ReactNode
  /** The pane's width in pixels. */
  size: number
  /** Called when the edge has been moved; a double click on it asks for the first size again. */
  onSizeChange: (size: number | undefined) => void
  least?: number
  most?: number
}

const STEP = 16

/** Two parts side by side, with an edge between them that pointer and keyboard move. */
export function SplitPane({ label, children, pane, size, onSizeChange, least = 280, most = 960 }: SplitPaneProps) {
  const split = useRef<HTMLDivElement>(null)
  const edge = useRef<HTMLDivElement>(null)
  const fitting = (wanted: number): number => Math.round(Math.max(least, Math.min(wanted, most)))
  const sizes: CSSProperties & Record<'--pane', string> = { '--pane': `${fitting(size)}px` }

  /** While it is dragged only the styles change, and none of what the parts show. */
  const drag = ({ clientX, pointerId }: PointerEvent): void => {
    if (!edge.current?.hasPointerCapture(pointerId)) return
    const right = split.current?.getBoundingClientRect().right ?? 0
    split.current?.style.setProperty('--pane', `${fitting(right - clientX)}px`)
  }
  const drop = ({ pointerId }: PointerEvent): void => {
    if (!edge.current?.hasPointerCapture(pointerId)) return
    edge.current.releasePointerCapture(pointerId)
    onSizeChange(fitting(parseInt(split.current?.style.getPropertyValue('--pane') ?? '')))
  }
  const pressKey = (event: KeyboardEvent): void => {
    const targets: Partial<Record<string, number>> = { ArrowLeft: size + STEP, ArrowRight: size - STEP, Home: least, End: most }
    const target = targets[event.key]
    if (target === undefined) return
    event.preventDefault()
    onSizeChange(fitting(target))
  }

  return (
    <div ref={split} className={styles['split']} style={sizes}>
      <div className={styles['rest']}>{children}</div>
      {pane && (
        <>
          <div
            ref={edge}
            role="separator"
            tabIndex={0}
            aria-label={label}
            aria-orientation="vertical"
            aria-valuenow={fitting(size)}
            aria-valuemin={least}
            aria-valuemax={most}
            className={styles['edge']}
            onPointerDown={({ button, pointerId }) => button === 0 && edge.current?.setPointerCapture(pointerId)}
            onPointerMove={drag}
            onPointerUp={drop}
            onPointerCancel={drop}
            onDoubleClick={() => onSizeChange(undefined)}
            onKeyDown={pressKey}
          />
          <div className={styles['pane']}>{pane}</div>
        </>
      )}
    </div>
  )
}
