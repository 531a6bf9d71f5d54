import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'

/** A connection whose sign-in has ended; it is renewed where the connection is. */
export function ConnectorCard() {
  const t = useT()
  const { openPage } = useNavigation()
  return (
    <>
      <p className={styles['lines']}>{t('connectors.reauthNote')}</p>
      <div className={styles['actions']}><Button onClick={() => openPage('connectors')}>{t('connectors.viewConnection')}</Button></div>
    </>
  )
}
