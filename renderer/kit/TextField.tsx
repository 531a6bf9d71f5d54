import { type InputHTMLAttributes, type ReactNode, useId } from 'react'

import { classes } from './classes.ts'
import styles from './TextField.module.css'

export interface TextFieldProps extends InputHTMLAttributes<HTMLInputElement> {
  label: string
  /** The label still names the input, but is not shown. */
  hideLabel?: boolean
  description?: ReactNode
  error?: string
}

export function TextField({ label, hideLabel = false, description, error, id, className, ...rest }: TextFieldProps) {
  const ownId = useId()
  const inputId = id ?? ownId
  const descriptionId = description ? `${inputId}-description` : undefined
  const errorId = error ? `${inputId}-error` : undefined
  return (
    <div className={classes(styles['field'], className)}>
      <label htmlFor={inputId} className={hideLabel ? styles['hidden'] : styles['label']}>{label}</label>
      <input
        {...rest}
        id={inputId}
        className={styles['input']}
        aria-describedby={classes(rest['aria-describedby'], descriptionId, errorId) || undefined}
        aria-invalid={error ? true : rest['aria-invalid']}
      />
      {description && <p id={descriptionId} className={styles['description']}>{description}</p>}
      {error && <p id={errorId} role="alert" className={styles['error']}>{error}</p>}
    </div>
  )
}
