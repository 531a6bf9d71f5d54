/*
 * Switches between a settings row that tells whether a key is stored and a form for entering a new
 * one. A single state value decides which is shown: undefined means the row, any string, even an
 * empty one, means the form. Submitting awaits save and closes the form only if it reports
 * success, so after a refusal the typed key is still there to correct or send again.
 */
import { type FormEvent, useState } from 'react'

import type { ConnectionTokenSchema } from '#contract/connectors/authorization.ts'
import type * as z from 'zod'

import { Button } from '../../kit/Button.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { useT } from '../../kit/texts.ts'
import { SecretInput } from '../basics/SecretInput.tsx'
import styles from './details.module.css'

export type ConnectionToken = z.infer<typeof ConnectionTokenSchema>

export interface TokenRowProps {
  /**
   * The row gets the name and whether a value exists, never the stored value, so the form can't be
   * filled in beforehand.
   */
  token: Pick<ConnectionToken, 'name' | 'hasValue'>
  disabled: boolean
  /** Tells whether the new value was saved. */
  save: (name: string, value: string) => Promise<boolean>
}

/** One key of a connection, which can be replaced but not read. */
export function TokenRow({ token: { name, hasValue }, disabled, save }: TokenRowProps) {
  const t = useT()
  const [value, setValue] = useState<string>()
  const [saving, setSaving] = useState(false)
  if (value === undefined) {
    // The button opens the form by setting an empty string, which is no longer undefined.
    return (
      <SettingsRow icon="key" tone={hasValue ? 'pink' : 'amber'} label={name} note={t(hasValue ? 'connections.drawer.keySaved' : 'connections.drawer.keyMissing')}>
        <Button variant="secondary" disabled={disabled} onClick={() => setValue('')}>{t(hasValue ? 'connections.drawer.replace' : 'connections.drawer.fillKey')}</Button>
      </SettingsRow>
    )
  }
  const isBlank = value.trim() === ''
  const submit = async (event: FormEvent): Promise<void> => {
    event.preventDefault()
    // Guards the handler as well as the button, so that a second submit during a running save
    // doesn't send the key twice.
    if (isBlank || disabled || saving) return
    setSaving(true)
    // Blanks around a pasted key are cut off before it is sent.
    const saved = await save(name, value.trim())
    setSaving(false)
    // Going back to undefined closes the form and also drops the typed key from state.
    if (saved) setValue(undefined)
  }
  return (
    <form noValidate className={styles['form']} onSubmit={(event) => void submit(event)}>
      <SecretInput autoFocus label={name} disabled={saving} value={value} onValueChange={setValue} />
      <div className={styles['steps']}>
        <Button variant="secondary" disabled={saving} onClick={() => setValue(undefined)}>{t('common.cancel')}</Button>
        <Button type="submit" loading={saving} disabled={disabled || isBlank}>{t('connections.drawer.save')}</Button>
      </div>
    </form>
  )
}
