import type { RunActivity } from '../activity/localActivity.ts'
import { useNow } from '../common/useNow.ts'
import { useT } from '../kit/texts.ts'
import { runActivityText } from '../wording/runActivity.ts'
import styles from './ChatMessage.module.css'

/** What the run does now, with the seconds that it takes. It would be read out each second, so it isn't announced. */
export function RunActivityLine({ activity }: { activity: RunActivity }) {
  const t = useT()
  return <p className={styles['typing']}>{runActivityText(activity, useNow(true), t)}</p>
}
