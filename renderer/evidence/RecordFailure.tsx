/*
 * Shows a given text with a button to try again, as an alert that screen readers announce when it
 * appears.
 */
import type { TextKey } from '#contract/text/dictionary.ts'

import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './evidence.module.css'

export function RecordFailure({ text, retry }: { text: TextKey; retry: () => void }) {
  const t = useT()
  return <p role="alert" className={styles['error']}>{t(text)} <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button></p>
}
