import type { ReactNode } from 'react'

import styles from './ComposerArea.module.css'

/** Above the composer: what is in the way, with what can be done about it. */
export const Problem = ({ children }: { children: ReactNode }) => <div role="alert" className={styles['error']}>{children}</div>
