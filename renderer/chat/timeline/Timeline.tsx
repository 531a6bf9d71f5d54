/*
 * Turns the content of a conversation into rows and shows them in a virtual list that holds to its
 * end. The content goes through a row maker kept per mounted timeline, and `Row` draws each
 * result. Scrolling feeds `useFollowing`, whose answer drives the jump button, and near the top it
 * also asks for older messages.
 */
import { type RefObject, useMemo, useState } from 'react'

import { VirtualList } from '../../kit/VirtualList.tsx'
import { JumpLatest } from './JumpLatest.tsx'
import { createRows, type TimelineContent, type TimelineRow } from './rows.ts'
import styles from './Timeline.module.css'
import { Row } from './TimelineRow.tsx'
import { useFollowing } from './useFollowing.ts'

export interface TimelineProps extends TimelineContent {
  name: string
  /** What scrolls. */
  scroller: RefObject<HTMLDivElement | null>
}

/** So near the beginning, what came before is read without being asked for. */
const NEAR_BEGINNING = 24

/** All that was said in a conversation and happened around it, oldest first. */
export function Timeline({ name, scroller, messages, beginning, onMore, isQueued, notices, activity, requests, highlight }: TimelineProps) {
  // React calls `createRows` as the initializer, so one row maker keeps its earlier rows between
  // renders.
  const [rowsOf] = useState(createRows)
  const rows = useMemo(
    () => rowsOf({ messages, beginning, onMore, isQueued, notices, activity, requests, highlight }),
    [rowsOf, messages, beginning, onMore, isQueued, notices, activity, requests, highlight],
  )
  const { onScroll, ...following } = useFollowing(scroller, messages)
  return (
    <div className={styles['frame']}>
      <VirtualList
        ref={scroller}
        label={name}
        items={rows}
        rowKey={({ id }) => id}
        Row={Row}
        rowText={textOf}
        estimate={120}
        followsEnd
        className={styles['list']}
        onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
          onScroll()
          // `scrollTop` is zero at the end and negative above it: 3000 - 800 - 2180 leaves 20
          // pixels to the top, which is within 24. While older messages are being read or have
          // failed, scrolling asks for nothing.
          if (beginning === 'more' && scrollHeight - clientHeight + scrollTop <= NEAR_BEGINNING) onMore?.()
        }}
      />
      <JumpLatest {...following} />
    </div>
  )
}

const textOf = (row: TimelineRow): string => (row.kind === 'message' ? row.message.content : '')
