import { useT } from '../kit/texts.ts'
import styles from './updates.module.css'
import { useUpdates } from './updates.ts'
import { UpdateStatus } from './UpdateStatus.tsx'

/** Tells of a new version in a corner of the window, where it is in nobody's way. */
export function UpdateNotice() {
  const t = useT()
  const { state, noticeHeld } = useUpdates()
  if (!state?.notice || noticeHeld || !state.version) return null
  return (
    <section aria-label={t('appMenu.update.noticeLabel')} className={styles['notice']}>
      <UpdateStatus state={state} place="notice" />
    </section>
  )
}
