import { type KeyboardEvent, useRef, useState } from 'react'

import { classes } from '../kit/classes.ts'
import { TextArea } from '../kit/TextArea.tsx'
import { TextField } from '../kit/TextField.tsx'
import { useT } from '../kit/texts.ts'
import styles from './InlineField.module.css'

export interface InlineFieldProps {
  label: string
  hideLabel?: boolean
  placeholder?: string
  value: string
  maxLength: number
  /** Nothing is kept in its place. */
  required?: boolean
  /** Several lines, as many as there are. */
  multiline?: boolean
  /** Shows where it begins and ends, as longer texts need. */
  framed?: boolean
  className?: string | undefined
  /** Gives what to say when it was not kept. */
  save: (text: string) => Promise<string | undefined>
}

/** A text that is changed where it stands: leaving it saves, Escape doesn't. What could not be saved stays as it was typed. */
export function InlineField({ value, required, multiline, framed, save, className, maxLength, ...rest }: InlineFieldProps) {
  const t = useT()
  const [draft, setDraft] = useState<string>()
  const [error, setError] = useState<string>()
  const saving = useRef(false)

  const commit = async (): Promise<void> => {
    const text = draft?.trim()
    if (saving.current || text === undefined) return
    if (text === value || (required && !text)) {
      setDraft(undefined)
      setError(required && !text ? t('workspace.nameRequired') : undefined)
      return
    }
    saving.current = true
    const problem = await save(text)
    saving.current = false
    setError(problem)
    // What was typed meanwhile is not taken away.
    if (problem === undefined) setDraft((now) => (now?.trim() === text ? undefined : now))
  }
  const pressKey = (event: KeyboardEvent<HTMLElement>): void => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter' && (!multiline || event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      event.currentTarget.blur()
    } else if (event.key === 'Escape' && draft !== undefined && draft !== value) {
      event.preventDefault()
      event.stopPropagation()
      setDraft(undefined)
      setError(undefined)
    }
  }
  const field = {
    ...rest,
    maxLength,
    ...(error && { error }),
    value: draft ?? value,
    className: classes(styles['field'], framed && styles['framed'], className),
    onChange: ({ target }: { target: { value: string } }) => {
      setDraft(target.value)
      setError(undefined)
    },
    onBlur: () => void commit(),
    onKeyDown: pressKey,
  }
  return multiline ? <TextArea {...field} rows={1} /> : <TextField {...field} />
}
