import type { ReactNode } from 'react'

import { Icon } from '../kit/Icon.tsx'
import styles from './evidence.module.css'

/** Opens and closes what comes below it. */
export const Toggle = ({ isOpen, onToggle, children }: { isOpen: boolean; onToggle: () => void; children: ReactNode }) => (
  <button type="button" aria-expanded={isOpen} className={styles['toggle']} onClick={onToggle}>
    <Icon name={isOpen ? 'chevron' : 'chevronRight'} size={14} />
    {children}
  </button>
)
