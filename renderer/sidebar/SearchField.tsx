import type { KeyboardEventHandler, Ref } from 'react'

import type { StartupTranslator } from '../base/startup/labels.ts'
import { Icon } from '../kit/Icon.tsx'
import styles from './SearchField.module.css'

export interface SearchFieldProps {
  t: StartupTranslator
  value?: string
  /** How the keyboard gets here. */
  shortcut?: string
  onChange?: (value: string) => void
  onKeyDown?: KeyboardEventHandler<HTMLInputElement>
  ref?: Ref<HTMLInputElement>
}

export function SearchField({ t, value = '', shortcut, onChange, onKeyDown, ref }: SearchFieldProps) {
  return (
    <label className={styles['field']}>
      <Icon name="search" size={14} />
      <input
        ref={ref}
        type="search"
        aria-label={t('workspace.search')}
        placeholder={t('common.search')}
        maxLength={200}
        value={value}
        onChange={({ target }) => onChange?.(target.value)}
        onKeyDown={onKeyDown}
      />
      {shortcut && !value && <kbd aria-hidden>{shortcut}</kbd>}
    </label>
  )
}
