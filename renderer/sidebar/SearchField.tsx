/*
 * Draws the search input with its icon and a hint for the shortcut, and reports each change as
 * plain text. The caller holds the value. Other input attributes, among them onKeyDown and the
 * ref, travel through the rest of the props to the input itself.
 */
import type { InputHTMLAttributes, Ref } from 'react'

import type { StartupTranslator } from '../base/startup/labels.ts'
import { Icon } from '../kit/Icon.tsx'
import styles from './SearchField.module.css'

/**
 * The native onChange is taken out because this one hands over the text instead of an event.
 */
export interface SearchFieldProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'onChange'> {
  t: StartupTranslator
  value?: string
  /** What is searched, unless it is all conversations. */
  label?: string
  /** How the keyboard gets here. */
  shortcut?: string
  onChange?: (value: string) => void
  ref?: Ref<HTMLInputElement>
}

/**
 * The rest is spread first, so the type, length limit and value set here win over what a caller
 * passes.
 */
export function SearchField({ t, value = '', label, shortcut, onChange, ...input }: SearchFieldProps) {
  return (
    <label className={styles['field']}>
      <Icon name="search" size={14} />
      <input
        {...input}
        type="search"
        aria-label={label ?? t('workspace.search')}
        placeholder={label ?? t('common.search')}
        maxLength={200}
        value={value}
        onChange={({ target }) => onChange?.(target.value)}
      />
      {shortcut && !value && <kbd aria-hidden>{shortcut}</kbd>}
    </label>
  )
}
