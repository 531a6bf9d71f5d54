/*
 * Puts a textarea inside a `Field`, whose `ties` are spread last and so win over the same
 * attributes passed by the caller.
 */
import type { TextareaHTMLAttributes } from 'react'

import { Field, type FieldProps } from './Field.tsx'

export interface TextAreaProps extends FieldProps, TextareaHTMLAttributes<HTMLTextAreaElement> {}

/** As a text field, for more than a line. */
export function TextArea({ label, hideLabel, description, error, className, ...input }: TextAreaProps) {
  return (
    <Field {...{ label, hideLabel, description, error, input, className }}>{(ties) => <textarea {...input} {...ties} />}</Field>
  )
}
