import type { TextKey } from '#contract/text/dictionary.ts'

import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'

/** Why an answer may not have counted. */
export function Problem({ error }: { error: TextKey | undefined }) {
  const t = useT()
  return error && <p role="alert" className={styles['error']}>{t(error)}</p>
}
