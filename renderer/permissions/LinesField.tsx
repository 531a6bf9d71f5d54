import { useState } from 'react'

import { TextArea } from '../kit/TextArea.tsx'
import { useT } from '../kit/texts.ts'
import styles from './LinesField.module.css'

export interface LinesFieldProps {
  label: string
  placeholder: string
  value: readonly string[]
  disabled: boolean
  /** What to say of lines that can't be stored. */
  fault: (lines: readonly string[]) => string | undefined
  /** True when they were stored. */
  save: (lines: string[]) => Promise<boolean>
}

/** A list that is written one entry a line. Leaving it saves; what can't be stored stays as typed, with the reason. */
export function LinesField({ label, placeholder, value, disabled, fault, save }: LinesFieldProps) {
  const t = useT()
  const stored = value.join('\n')
  const [typed, setTyped] = useState<string>()
  const [error, setError] = useState<string>()
  const commit = async (): Promise<void> => {
    if (typed === undefined) return
    const lines = parseLines(typed)
    const problem = fault(lines)
    setError(problem)
    if (problem !== undefined) return
    if (lines.join('\n') !== stored && !(await save(lines))) setError(t('settings.notSaved'))
    setTyped((now) => (now === typed ? undefined : now))
  }
  return (
    <TextArea
      label={label}
      hideLabel
      rows={3}
      placeholder={placeholder}
      spellCheck={false}
      autoCapitalize="off"
      value={typed ?? stored}
      disabled={disabled}
      className={styles['lines']}
      {...(error !== undefined && { error })}
      onChange={({ target }) => {
        setTyped(target.value)
        setError(undefined)
      }}
      onBlur={() => void commit()}
    />
  )
}

/** Each entry once, its words parted by single blanks. */
const parseLines = (text: string): string[] => [
  ...new Set(text.split('\n').map((line) => line.trim().replace(/\s+/g, ' ')).filter((line) => line !== '')),
]
