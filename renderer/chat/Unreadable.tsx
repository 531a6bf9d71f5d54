import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ChatScreen.module.css'

/** Stands for a conversation that could not be read. */
export function Unreadable({ onRetry }: { onRetry: () => void }) {
  const t = useT()
  return (
    <div className={styles['greeting']}>
      <p role="alert">{t('chat.historyFailed')}</p>
      <Button variant="secondary" onClick={onRetry}>{t('common.retry')}</Button>
    </div>
  )
}
