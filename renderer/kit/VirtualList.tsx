import { type ComponentType, memo, type Ref, type UIEventHandler, useCallback, useState } from 'react'

import { classes } from './classes.ts'
import { createCut } from './cutList.ts'
import styles from './VirtualList.module.css'

export interface VirtualListProps<Item extends object> {
  /** One that is the same object as before isn't drawn again. */
  items: readonly Item[]
  /** By which `showRow` finds a row. */
  rowKey: (item: Item) => string
  Row: ComponentType<{ item: Item }>
  /** Stands for a row until it comes near the window: a search in the page finds it, and it is read out. */
  rowText: (item: Item) => string
  /** How high a row is before it was drawn, in pixels. */
  estimate?: number
  label: string
  /** Shows the end first, and stays there while the list grows, until the person scrolls up. */
  followsEnd?: boolean
  className?: string | undefined
  onScroll?: UIEventHandler<HTMLDivElement>
  /** What scrolls. */
  ref?: Ref<HTMLDivElement>
}

/**
 * A list that may hold many thousand rows of any height. The browser lays out and paints only those near the window,
 * keeps the place of what is read when rows around it change, and remembers how high they were.
 */
export function VirtualList<Item extends object>({
  items,
  label,
  followsEnd = false,
  className,
  onScroll,
  ref,
  ...rows
}: VirtualListProps<Item>) {
  const [cut] = useState(() => createCut<Item>())
  const pieces = cut(items, rows.rowKey)
  return (
    <div
      ref={ref}
      tabIndex={0}
      role="group"
      aria-label={label}
      data-follows-end={followsEnd || undefined}
      className={styles['scroller']}
      onScroll={onScroll}
    >
      <div role="list" className={classes(styles['list'], className)}>
        {pieces.map((piece, index) => (
          // What the first view holds and what comes in sight is drawn at once.
          <Piece key={piece.key} {...rows} items={piece.items} inSight={followsEnd ? index >= pieces.length - 2 : index < 2} />
        ))}
      </div>
    </div>
  )
}

interface PieceProps<Item extends object> extends Pick<VirtualListProps<Item>, 'items' | 'rowKey' | 'Row' | 'rowText' | 'estimate'> {
  /** As it is added to the list. */
  inSight: boolean
}

function PieceOf<Item extends object>({ items, rowKey, Row, rowText, estimate = 80, inSight }: PieceProps<Item>) {
  const [isDrawn, setDrawn] = useState(inSight)
  const watch = useCallback((piece: HTMLDivElement | null) => {
    const show = (event: Event): void => {
      if (event instanceof ContentVisibilityAutoStateChangeEvent && event.target === piece && !event.skipped) setDrawn(true)
    }
    piece?.addEventListener('contentvisibilityautostatechange', show)
    return () => piece?.removeEventListener('contentvisibilityautostatechange', show)
  }, [])
  return (
    <div
      ref={isDrawn ? undefined : watch}
      role="presentation"
      className={styles['piece']}
      style={{ containIntrinsicBlockSize: `auto ${items.length * estimate}px` }}
    >
      {items.map((item) => (
        <div key={rowKey(item)} role="listitem" data-row={rowKey(item)}>{isDrawn ? <Row item={item} /> : rowText(item)}</div>
      ))}
    </div>
  )
}

// The functions may be new each time. React's own type of a remembered component forgets what the rows are made of.
const Piece = memo(PieceOf, (before, now) => before.items === now.items && before.Row === now.Row) as typeof PieceOf
