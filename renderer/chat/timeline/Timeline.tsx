import { type Ref, useMemo, useState } from 'react'

import { VirtualList } from '../../kit/VirtualList.tsx'
import { createRows, type TimelineContent, type TimelineRow } from './rows.ts'
import styles from './Timeline.module.css'
import { Row } from './TimelineRow.tsx'

export interface TimelineProps extends TimelineContent {
  name: string
  /** What scrolls. */
  ref?: Ref<HTMLDivElement>
}

/** All that was said in a conversation and happened around it, oldest first. */
export function Timeline({ name, ref, messages, beginning, runId, notices, activity, highlight }: TimelineProps) {
  const [rowsOf] = useState(createRows)
  const rows = useMemo(
    () => rowsOf({ messages, beginning, runId, notices, activity, highlight }),
    [rowsOf, messages, beginning, runId, notices, activity, highlight],
  )
  return (
    <div className={styles['frame']}>
      <VirtualList
        ref={ref}
        label={name}
        items={rows}
        rowKey={({ id }) => id}
        Row={Row}
        rowText={textOf}
        estimate={120}
        followsEnd
        className={styles['list']}
      />
    </div>
  )
}

const textOf = (row: TimelineRow): string => (row.kind === 'message' ? row.message.content : '')
