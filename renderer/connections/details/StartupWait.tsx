/*
 * Shows the current start limit in a settings row and lets the person set another one or clear it.
 * What is typed stays as text in local state; each render derives from it one of three values:
 * null for an empty field, a number the schema accepts, or undefined for input it refuses. That
 * value decides both the error mark and whether Save works.
 */
import { type FormEvent, useState } from 'react'

import { CONNECTOR_STARTUP_MAX_SECONDS, ConnectorStartupWaitSchema } from '#contract/connectors/connector.ts'
import type { ConnectorDetail } from '#contract/connectors/methods.ts'

import { Button } from '../../kit/Button.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { TextField } from '../../kit/TextField.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './details.module.css'

export interface StartupWaitProps {
  startup: NonNullable<ConnectorDetail['startup']>
  disabled: boolean
  /** Null leaves the wait to the application. */
  save: (seconds: number | null) => void
}

/** How long a server may take to start. */
export function StartupWait({ startup: { seconds, override }, disabled, save }: StartupWaitProps) {
  const t = useT()
  // Taken from the override only when the row is mounted; a later change of the prop doesn't touch
  // what is typed.
  const [text, setText] = useState(override === undefined ? '' : String(override))
  const value = text.trim() === '' ? null : ConnectorStartupWaitSchema.safeParse(Number(text)).data
  // Saving needs a valid value that differs from the stored one. With an override of 60, "60"
  // can't be saved, "90" can, and an empty field can too, because null then removes the override.
  // Without an override an empty field equals what is stored.
  const canSave = !disabled && value !== undefined && value !== (override ?? null)
  const submit = (event: FormEvent): void => {
    // Keeps the browser from submitting the form and loading a page.
    event.preventDefault()
    if (canSave) save(value)
  }
  return (
    <SettingsRow icon="clock" tone="amber" label={t('connectors.paste.timeout')} note={t('connectors.recovery.startupCurrent', { seconds: String(seconds) })}>
      <form className={styles['wait']} noValidate onSubmit={submit}>
        <TextField
          hideLabel
          label={t('connectors.paste.timeout')}
          type="number"
          min={1}
          max={CONNECTOR_STARTUP_MAX_SECONDS}
          placeholder={t('connectors.recovery.automatic')}
          disabled={disabled}
          aria-invalid={value === undefined}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button type="submit" variant="secondary" disabled={!canSave}>{t('connections.drawer.save')}</Button>
      </form>
    </SettingsRow>
  )
}
