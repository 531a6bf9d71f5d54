import { type ReactNode, useContext } from 'react'

import { useT } from '../kit/texts.ts'
import { FileNamesContext } from './fileNames.ts'
import styles from './Markdown.module.css'

/** What a Bot wrote about a file that it made opens it; every other text stays one. */
export function FileName({ name, children }: { name: string; children: ReactNode }) {
  const t = useT()
  const open = useContext(FileNamesContext)?.(name)
  if (!open) return children
  return <button type="button" title={t('preview.openFile', { name })} className={styles['file']} onClick={open}>{children}</button>
}
