/*
 * Puts a one-line input inside a `Field`; `ties` come after the caller's attributes, so those from
 * `Field` win.
 */
import type { InputHTMLAttributes } from 'react'

import { Field, type FieldProps } from './Field.tsx'

export interface TextFieldProps extends FieldProps, InputHTMLAttributes<HTMLInputElement> {}

export function TextField({ label, hideLabel, description, error, className, ...input }: TextFieldProps) {
  return (
    <Field {...{ label, hideLabel, description, error, input, className }}>{(ties) => <input {...input} {...ties} />}</Field>
  )
}
