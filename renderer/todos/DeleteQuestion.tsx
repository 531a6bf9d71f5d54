import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import styles from './DeleteQuestion.module.css'

export interface DeleteQuestionProps {
  busy: boolean
  cancel: () => void
  remove: () => void
}

/** Asks once more, where the todo stands. */
export function DeleteQuestion({ busy, cancel, remove }: DeleteQuestionProps) {
  const t = useT()
  // Focus starts on Cancel, so pressing Enter at once deletes nothing. While busy, Cancel is
  // disabled because the removal is already under way.
  return (
    <div role="group" aria-label={t('personalTodos.delete')} className={styles['question']}>
      <p>{t('personalTodos.deleteConfirm')}</p>
      <Button autoFocus variant="secondary" disabled={busy} onClick={cancel}>{t('common.cancel')}</Button>
      <Button danger loading={busy} onClick={remove}>{t('personalTodos.delete')}</Button>
    </div>
  )
}
