import { FolderPicker, type FolderPickerProps } from '../../folders/FolderPicker.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './NewTopicFolders.module.css'

/** No text holds it, so the words around a folder can be told apart by it. */
const PLACE = '\0'

/** Says where a new topic will work, and lets that be changed before it begins. */
export function NewTopicFolders(props: Pick<FolderPickerProps, 'model' | 'inherit'>) {
  const [before, after] = useT()('folders.draftLine', { folder: PLACE }).split(PLACE)
  return (
    <div className={styles['line']}>
      {before}
      <FolderPicker {...props} variant="draft" placement="above" />
      {after}
    </div>
  )
}
