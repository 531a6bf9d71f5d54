import { createPortal } from 'react-dom'

import { useT } from '../../kit/texts.ts'
import styles from './attachments.module.css'

/** Shows over which part of the window files can be dropped. */
export function AttachmentDropOverlay({ target }: { target: DOMRect | undefined }) {
  const t = useT()
  if (!target) return null
  const { top, left, width, height } = target
  return createPortal(<div className={styles['drop']} style={{ top, left, width, height }}><p role="status">{t('attachments.drop')}</p></div>, document.body)
}
