import { memo } from 'react'

import { type MessageTime as Time, messageTimeLabel } from '../../common/timeLabels.ts'
import styles from './Timeline.module.css'

/** The separator before a message that came some time after the one before it. */
export const MessageTime = memo((time: Time) => {
  const label = messageTimeLabel(time)
  return label && <p className={styles['time']}><time dateTime={time.at}>{label}</time></p>
})
