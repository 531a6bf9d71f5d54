import { type AriaAttributes, type ReactNode, useId } from 'react'

import { classes } from './classes.ts'
import styles from './Field.module.css'

export interface FieldProps {
  label: string
  /** The label still names the input, but is not shown. */
  hideLabel?: boolean
  description?: ReactNode
  error?: string
}

interface FrameProps extends FieldProps {
  /** What the caller gave the input itself. */
  input: AriaAttributes & { id?: string | undefined }
  className: string | undefined
  /** Draws the input with what ties it to the texts around it. */
  children: (ties: AriaAttributes & { id: string; className: string | undefined }) => ReactNode
}

/** A labelled input with its hint and its fault. */
export function Field({ label, hideLabel = false, description, error, input, className, children }: FrameProps) {
  const ownId = useId()
  const id = input.id ?? ownId
  const descriptionId = description ? `${id}-description` : undefined
  const errorId = error ? `${id}-error` : undefined
  return (
    <div className={classes(styles['field'], className)}>
      <label htmlFor={id} className={hideLabel ? styles['hidden'] : styles['label']}>{label}</label>
      {children({
        id,
        className: styles['input'],
        'aria-describedby': classes(input['aria-describedby'], descriptionId, errorId) || undefined,
        'aria-invalid': error ? true : input['aria-invalid'],
      })}
      {description && <p id={descriptionId} className={styles['description']}>{description}</p>}
      {error && <p id={errorId} role="alert" className={styles['error']}>{error}</p>}
    </div>
  )
}
