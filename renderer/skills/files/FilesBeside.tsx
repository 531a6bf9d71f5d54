import type { ReactNode } from 'react'

import styles from './FilesBeside.module.css'

/** One file, or what stands for it, beside the list of all. */
export const FilesBeside = ({ files, children }: { files: ReactNode; children: ReactNode }) => (
  <div className={styles['frame']}>
    <div className={styles['parts']}>
      <div className={styles['main']}>{children}</div>
      <div className={styles['files']}>{files}</div>
    </div>
  </div>
)
