import { useNavigation } from '../../base/navigation.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'

/** The sign-in to a provider of models has ended; `isConnected` once the person has signed in again. */
export function ProviderCard({ isConnected }: { isConnected: boolean }) {
  const t = useT()
  const { openSettings } = useNavigation()
  return (
    <>
      <p role={isConnected ? 'status' : undefined} className={styles['lines']}>{t(isConnected ? 'workspace.reauthDone' : 'workspace.reauthNote')}</p>
      <div className={styles['actions']}>
        <Button variant={isConnected ? 'secondary' : 'primary'} onClick={() => openSettings('models')}>{t(isConnected ? 'settings.models' : 'workspace.reauth')}</Button>
      </div>
    </>
  )
}
