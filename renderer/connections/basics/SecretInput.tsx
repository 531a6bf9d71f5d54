/*
 * Wraps a text field with a button that switches between hidden and readable characters. The value
 * belongs to the caller, who gets the plain string through onValueChange; only the visibility is
 * kept here, and it starts hidden on each mount.
 */
import { type ReactNode, useState } from 'react'

import { IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { TextField, type TextFieldProps } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './basics.module.css'

/**
 * Both props are taken out because the component sets them itself.
 */
export interface SecretInputProps extends Omit<TextFieldProps, 'onChange' | 'type'> {
  value: string
  onValueChange: (value: string) => void
  description?: ReactNode
}

/** Takes a key, which can be looked at while it is typed. */
export function SecretInput({ label, onValueChange, description, ...rest }: SecretInputProps) {
  const t = useT()
  const [isShown, setShown] = useState(false)
  // The name tells what the next press does, so it changes together with isShown.
  const name = t(isShown ? 'connections.drawer.hideSecret' : 'connections.drawer.showSecret', { name: label })
  return (
    <div className={styles['secret']}>
      <TextField
        maxLength={16_384}
        {...rest}
        label={label}
        description={description ?? t('connections.drawer.secretNote')}
        type={isShown ? 'text' : 'password'}
        autoComplete="new-password"
        spellCheck={false}
        onChange={({ target }) => onValueChange(target.value)}
      />
      <IconButton variant="ghost" label={name} title={name} aria-pressed={isShown} onClick={() => setShown(!isShown)}>
        <Icon name={isShown ? 'hide' : 'eye'} size={16} />
      </IconButton>
    </div>
  )
}
