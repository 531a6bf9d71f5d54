/*
 * Shows a note about signing in again and one button that opens the settings at 'models'; it takes
 * no props and reports nothing back to the inbox.
 */
import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'

/** The sign-in to a provider of models has ended. */
export function ProviderCard() {
  const t = useT()
  const { openSettings } = useNavigation()
  return (
    <>
      <p className={styles['lines']}>{t('workspace.reauthNote')}</p>
      <div className={styles['actions']}><Button onClick={() => openSettings('models')}>{t('workspace.reauth')}</Button></div>
    </>
  )
}
