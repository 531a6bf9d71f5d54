import { useEffect, useState } from 'react'

import type { RunActivity } from '../composer/activity/localActivity.ts'
import { useT } from '../kit/texts.ts'
import { runActivityText } from '../wording/runActivity.ts'
import styles from './ChatMessage.module.css'

/** What the run does now, with the seconds that it takes. It would be read out each second, so it isn't announced. */
export function RunActivityLine({ activity }: { activity: RunActivity }) {
  const t = useT()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return <p className={styles['typing']}>{runActivityText(activity, now, t)}</p>
}
