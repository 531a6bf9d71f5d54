import { type FormEvent, useState } from 'react'

import { TextField } from '../kit/TextField.tsx'

export interface CommittedFieldProps {
  label: string
  placeholder: string
  value: string
  /** Never shown, and gone from the field once it is stored. */
  secret?: boolean
  /** What to say of a text that was refused. */
  invalid: string
  disabled: boolean
  isValid: (text: string) => boolean
  /** True when it was stored. */
  save: (text: string) => Promise<boolean>
}

/** A text that is stored when the field is left or sent; one that was refused stays as typed. */
export function CommittedField({ value, secret = false, invalid, isValid, save, ...field }: CommittedFieldProps) {
  const [typed, setTyped] = useState<string>()
  const [refused, setRefused] = useState(false)
  const commit = async (): Promise<void> => {
    const text = typed?.trim()
    if (!text || text === value) return
    setRefused(!isValid(text))
    if (isValid(text) && ((await save(text)) || secret)) setTyped(undefined)
  }
  const submit = (event: FormEvent): void => {
    event.preventDefault()
    void commit()
  }
  return (
    <form noValidate onSubmit={submit}>
      <TextField
        {...field}
        hideLabel
        {...(secret && { type: 'password' })}
        autoComplete={secret ? 'new-password' : 'off'}
        spellCheck={false}
        value={typed ?? value}
        {...(refused && { error: invalid })}
        onChange={({ target }) => {
          setTyped(target.value)
          setRefused(false)
        }}
        onBlur={() => void commit()}
      />
    </form>
  )
}
