import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'

/** A routine that no longer starts by itself, since nobody can tell any more when it should. */
export function TriggerErrorCard() {
  const t = useT()
  const { openPage } = useNavigation()
  return (
    <>
      <p className={styles['lines']}>{t('routines.triggerErrorNote')}</p>
      <div className={styles['actions']}><Button onClick={() => openPage('routines')}>{t('routines.reviewTask')}</Button></div>
    </>
  )
}
